import { pickFile, saveFile } from '../../app/platform/files';
import { confirmDialog, DialogCard } from '../../app/shell/dialogs';
import { useClose } from '../../app/shell/layers';
import { openDialog } from '../../app/shell/open';
import { showSavedLocallyToast } from '../../app/ui/show_saved_locally_toast';
import { ToastService } from '../../app/ui/toast';
import { chartRecords } from './chart_record_store';
import { exportChartRecords, type ImportMode, importChartRecords } from './import_export';
import styles from './import_export_actions.module.css';

export async function runExport() {
  const { length } = chartRecords.loadAll();
  if (!length) return ToastService.info('暂无记录可导出');
  try {
    const { file, lostFiles } = await exportChartRecords();
    if (!(await saveWithUserActivation(file))) return;
    if (lostFiles) {
      ToastService.warning(`导出 ${length} 条记录，笔记中有 ${lostFiles} 个图片或音频未能包含在内`);
    } else {
      ToastService.success(`导出成功：${length} 条记录`);
    }
  } catch (error) {
    ToastService.error(`导出失败：${(error as Error).message}`);
  }
}

/** Asks for another tap if the export took longer than the browser's user activation lasts. */
async function saveWithUserActivation(file: File): Promise<boolean> {
  try {
    await saveFile(file);
    return true;
  } catch (error) {
    const reason = (error as Error).name;
    if (reason === 'AbortError') return false;
    if (reason !== 'NotAllowedError') throw error;
    return (
      (await confirmDialog({ title: '文件已准备好', text: file.name, confirmLabel: '保存' })) &&
      saveWithUserActivation(file)
    );
  }
}

/** Asks whether to merge the charts of a file with the stored ones, or to replace those. */
export async function runImport() {
  const file = await pickFile('.json,application/json');
  if (!file) return;
  const start = file.slice(0, 1);
  if ((await start.text().catch(() => undefined)) === undefined) {
    return ToastService.error('无法读取文件');
  }
  const mode = await openDialog<ImportMode>(<ImportModeDialog />, {
    label: '选择导入模式',
    transition: 'zoom',
  });
  if (!mode || (mode === 'replace' && !(await confirmReplaceAll()))) return;
  const showProgress = () => ToastService.info('正在导入记录、图片和音频，请暂时不要关闭窗口');
  showProgress();
  // Importing thousands of images takes longer than a toast lasts.
  const progressTimer = setInterval(showProgress, 4000);
  const result = await importChartRecords(file, mode).finally(() => clearInterval(progressTimer));
  if (!result.success) return ToastService.error(`导入失败：${result.message}`);
  const lines = ['导入成功！', `新增: ${result.imported} 条`, `跳过: ${result.skipped} 条`];
  if (result.updated) lines.push(`更新: ${result.updated} 条`);
  if (result.failed) lines.push(`失败: ${result.failed} 条`);
  if (result.lostFiles) lines.push(`未能恢复的图片和音频: ${result.lostFiles} 个`);
  showSavedLocallyToast(lines.join('\n'));
}

/** Prevents a misplaced tap from deleting all charts with their notes. */
async function confirmReplaceAll(): Promise<boolean> {
  const { length } = chartRecords.loadAll();
  const text = `现有的 ${length} 条记录连同笔记将被删除，文件中没有的无法恢复。`;
  return (
    !length ||
    confirmDialog({ title: '清空现有记录？', text, confirmLabel: '清空并导入', danger: true })
  );
}

function ImportModeDialog() {
  const close = useClose();
  return (
    <DialogCard title="选择导入模式" closable>
      <p className={styles.text}>
        请选择如何处理导入的记录
        <br />
        文件中没有命库人物
      </p>
      <button type="button" className={styles.mode} onClick={() => close('merge')}>
        合并模式
        <small>
          保留现有记录，添加新记录和新笔记；两处都有的以最后修改的为准，曾在此删除的也会恢复
        </small>
      </button>
      <button type="button" className={styles.mode} data-danger onClick={() => close('replace')}>
        覆盖模式
        <small>清空现有记录，导入全部记录</small>
      </button>
    </DialogCard>
  );
}
