import type { ReactNode } from 'react';
import { Card } from './card';
import styles from './coming_soon_page.module.css';
import { Icon } from './icon';
import { Page } from './page';

const PLANNED = [
  ['七政四余', '中国星盘，命理巅峰'],
  ['太乙神数', '太乙神数预测学'],
  ['皇极策轨', '皇极策轨推演'],
  ['金锁玉关', '金锁玉关风水学'],
  ['小成图', '小成图术数系统'],
  ['灵棋占', '灵棋占卜系统'],
  ['五星占', '五星占卜术'],
  ['演禽', '演禽预测术'],
  ['......', '更多功能持续更新中'],
];

/** Lists the methods planned next. */
export function ComingSoonPage() {
  return (
    <Page title="待开发" width="text">
      <UnderConstruction text="其他术数正在紧锣密鼓的开发中">
        <span className={styles.progress}>可能的开发进度：45%</span>
      </UnderConstruction>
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

/** Stands where a page of the application is not built yet, and says so. */
export function NotBuiltYetPage({ title }: { title: string }) {
  return (
    <Page title={title} width="text">
      <UnderConstruction text={`「${title}」正在开发中，完成后会出现在这里`} />
    </Page>
  );
}

function UnderConstruction({ text, children }: { text: string; children?: ReactNode }) {
  return (
    <Card className={styles.state}>
      <span className={styles.tile}>
        <Icon name="compass" size={60} />
      </span>
      <h2>功能开发中</h2>
      <p>{text}</p>
      {children}
    </Card>
  );
}
