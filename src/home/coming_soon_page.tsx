import { Page } from '../app/shell/page';
import { Card } from '../app/ui/card';
import { Icon } from '../app/ui/icon';
import styles from './coming_soon_page.module.css';

const PLANNED = [
  ['太乙神数', '太乙神数预测学'],
  ['皇极策轨', '皇极策轨推演'],
  ['金锁玉关', '金锁玉关风水学'],
  ['小成图', '小成图术数系统'],
  ['灵棋占', '灵棋占卜系统'],
  ['五星占', '五星占卜术'],
  ['演禽', '演禽预测术'],
  ['......', '更多功能持续更新中'],
];

/** Placeholder page for features that don't exist yet, with a list of planned methods. */
export function ComingSoonPage() {
  return (
    <Page title="待开发" width="text">
      <Card className={styles.state}>
        <span className={styles.tile}>
          <Icon name="compass" size={60} />
        </span>
        <h2>功能开发中</h2>
        <p>其他术数正在紧锣密鼓的开发中</p>
        <span className={styles.progress}>可能的开发进度：45%</span>
      </Card>
      <Card title="即将上线">
        <ul className={styles.planned}>
          {PLANNED.map(([name, slogan]) => (
            <li key={name}>
              {name}
              <small>{slogan}</small>
            </li>
          ))}
        </ul>
      </Card>
    </Page>
  );
}
