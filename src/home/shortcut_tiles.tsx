import { config } from '../app/config';
import { lazyPage } from '../app/shell/lazy_page';
import { openPage } from '../app/shell/open';
import { pages } from '../app/shell/pages';
import { session } from '../app/stores/session_store';
import { Icon } from '../app/ui/icon';
import { isWide, useLayout } from '../app/ui/use_layout';
import { BaguaRing } from './bagua_ring';
import { CompanionCampPage } from './shop/camp';
import styles from './shortcut_tiles.module.css';

const MethodCataloguePage = lazyPage(
  async () => (await import('./tools_page')).MethodCataloguePage,
);
const ChartRecordsPage = lazyPage(
  async () => (await import('../charts/records/chart_records_page')).ChartRecordsPage,
);

/** Tiles for the chart methods, the camp and the chart records. */
export function ShortcutTiles() {
  const wide = isWide(useLayout());
  const openMethods = () =>
    wide ? pages.selectSection('tools') : void openPage(<MethodCataloguePage />, { title: '术数' });
  const hasCamp = !config.hiddenCampPhones.includes(session.phone ?? '');
  return (
    <div className={styles.tiles}>
      <button type="button" className={styles.cast} onClick={openMethods}>
        <BaguaRing className={styles.background} />
        <BaguaRing className={styles.image} />
        排盘
      </button>
      {hasCamp && (
        <button
          type="button"
          className={styles.tile}
          onClick={() => openPage(<CompanionCampPage />, { title: '陪伴营' })}
        >
          <span data-warm>
            <Icon name="people" size={28} />
          </span>
          陪伴营
        </button>
      )}
      <button
        type="button"
        className={styles.tile}
        onClick={() => openPage(<ChartRecordsPage />, { title: '排盘记录' })}
      >
        <span>
          <Icon name="taiji" size={28} />
        </span>
        排盘记录
      </button>
    </div>
  );
}
