import { observer } from 'mobx-react-lite';
import { openDialog, openPage } from '../../app/shell/open';
import { IconButton } from '../../app/ui/button';
import { currentLayout, isWide } from '../../app/ui/use_layout';
import { chartNavigation } from './chart_navigation';
import { DisplaySettingsDialog, DisplaySettingsPage } from './display_settings_view';
import styles from './second_tabbar.module.css';
import type { SecondTabbarState } from './second_tabbar_state';

/** Actions in the title bar of an open chart. */
export const ChartActions = observer(function ChartActions({
  state,
}: {
  state: SecondTabbarState;
}) {
  const { method, settings, chart } = state;
  return (
    <>
      <button
        type="button"
        className={styles.ai}
        aria-label="向 AI 助手提问"
        onClick={() => {
          const chart = state.toAttachment();
          if (chart) chartNavigation.openConsultant(chart);
        }}
      >
        Ai
      </button>
      <IconButton
        icon="calendar"
        label="打开万年历"
        size={22}
        onClick={() => chartNavigation.openCalendar(method.momentOf(chart, state.drawing))}
      />
      {(settings.spec.length > 0 || method.openSettings) && (
        <IconButton
          icon="settings"
          label="显示设置"
          size={22}
          onClick={() => openDisplaySettings(state)}
        />
      )}
      {!state.readOnly && (
        <IconButton
          icon="save"
          label="保存卦象"
          size={22}
          disabled={state.saving}
          onClick={state.save}
        />
      )}
    </>
  );
});

/**
 * Opens a page on phones, and in wide windows a dialog, behind which the chart updates immediately.
 */
function openDisplaySettings({ settings, method, chart }: SecondTabbarState) {
  const layout = currentLayout();
  if (method.openSettings) return method.openSettings(chart, layout);
  const wide = isWide(layout);
  const title = method.settingsTitle ?? (wide ? '显示设置' : '设置');
  if (wide) {
    void openDialog(<DisplaySettingsDialog settings={settings} title={title} />, { label: title });
  } else {
    void openPage(<DisplaySettingsPage settings={settings} />, { title });
  }
}
