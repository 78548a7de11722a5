import { useState } from 'react';
import { config } from '../../app/config';
import { DialogCard } from '../../app/shell/dialogs';
import { openDialog } from '../../app/shell/open';
import { Page } from '../../app/shell/page';
import { Icon } from '../../app/ui/icon';
import { isWide, useLayout } from '../../app/ui/use_layout';
import styles from './credits.module.css';

interface Contributor {
  name: string;
  role: string;
}

const ROLES = [
  '负责 App 产品规划与设计，为产品方向提供专业指导',
  '负责 App 后端架构设计与运维保障，确保系统稳定运行',
  '负责 App UI 设计与前端开发，并提供小六壬排盘算法指导',
  '提供八字排盘与紫微斗数排盘的专业指导',
  '负责六爻排盘核心逻辑的梳理与优化',
  '提供梅花易数排盘的专业指导',
  '提供梅花易数排盘的专业指导',
  '提供大六壬排盘的专业指导',
  '提供奇门遁甲排盘的专业指导',
];

/** Names and roles. Empty unless names are configured for the build. */
export const CONTRIBUTORS: Contributor[] = config.contributors
  .slice(0, ROLES.length)
  .map((name, i) => ({ name, role: ROLES[i] }));

/** 鸣谢清单 */
export function CreditsPage() {
  const wide = isWide(useLayout());
  return (
    <div className={styles.background}>
      <Page title={`鸣谢清单 (${CONTRIBUTORS.length}人)`}>
        <div className={styles.credits}>
          <p>感谢每一位为Lumivar App 贡献智慧与力量的伙伴</p>
          {wide ? <ListWithPanel /> : <ContributorNames />}
        </div>
      </Page>
    </div>
  );
}

const ContributorNames = () => (
  <ul className={styles.names}>
    {CONTRIBUTORS.map((contributor, i) => (
      <li key={i}>
        <button
          type="button"
          onClick={() =>
            openDialog(<Contribution {...contributor} />, { label: '人物贡献', transition: 'zoom' })
          }
        >
          <i>@</i>
          {contributor.name}
        </button>
      </li>
    ))}
  </ul>
);

function Contribution({ name, role }: Contributor) {
  return (
    <DialogCard title={name} closable>
      <p className={styles.role}>{role}</p>
      <Thanks />
    </DialogCard>
  );
}

function ListWithPanel() {
  const [selected, setSelected] = useState(0);
  const { name, role } = CONTRIBUTORS[selected];
  return (
    <div className={styles.columns}>
      <article key={selected} className={styles.panel} aria-live="polite">
        <header>
          <span>{name[0]}</span>
          <h2>{name}</h2>
        </header>
        <h3>贡献内容</h3>
        <p>{role}</p>
        <Thanks />
      </article>
      <ul className={styles.list}>
        {CONTRIBUTORS.map((contributor, i) => (
          <li key={i}>
            <button type="button" aria-pressed={i === selected} onClick={() => setSelected(i)}>
              <i>@</i>
              {contributor.name}
              {i === selected && <Icon name="check" size={16} />}
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}

const Thanks = () => (
  <p className={styles.thanks}>
    <Icon name="heart" size={16} />
    感谢您的帮助与支持
  </p>
);
