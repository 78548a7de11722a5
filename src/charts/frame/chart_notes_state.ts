import { reaction, runInAction } from 'mobx';
import { observe } from '../../app/observe';
import { ToastService } from '../../app/ui/toast';
import { type ChartRecordStore, chartRecords } from '../records/chart_records';
import { isEmptyNote, joinNotes } from './note_document';

/** The note of one chart: a document of blocks as JSON text, kept with the chart's saved record. */
export class ChartNotesState {
  note?: string;
  saving = false;
  /** Edited since it was loaded or saved. */
  changed = false;
  /** Counts the notes taken over from the store, so that the editor starts anew with each. */
  version = 0;
  /** The stored note that the shown one began with. */
  private known?: string;

  constructor(
    private readonly recordId: () => string | undefined,
    private readonly records: ChartRecordStore = chartRecords,
  ) {
    observe(this);
    this.show(this.stored);
  }

  private get stored() {
    return this.records.findById(this.recordId() ?? '')?.notes;
  }

  /** Shows what another window saves, and the note that a chart cast anew already has; one being written stays. */
  followRecord(): () => void {
    return reaction(
      () => this.stored,
      (stored) => {
        if (!this.changed && stored !== undefined && stored !== this.known) this.show(stored);
      },
    );
  }

  edit(note: string) {
    this.note = note;
    this.changed = true;
  }

  /** The user's own save. */
  async saveNote() {
    if (!this.recordId()) return ToastService.warning('请先保存卦象，才能保存笔记');
    const { version } = this;
    if (!(await this.store())) return;
    ToastService.success(this.version === version ? '笔记已保存' : '笔记已保存，并与先前保存的内容合并');
  }

  /** Keeps the note in the record. One that was stored there meanwhile stays, above it. */
  async store(): Promise<boolean> {
    const typed = this.note ?? '';
    const other = this.stored === this.known ? undefined : this.stored;
    const withOther = (note: string) => (isEmptyNote(other) ? note : joinNotes(other!, note));
    const whole = withOther(typed);
    this.saving = true;
    const kept = await this.records.saveNote(this.recordId()!, whole);
    runInAction(() => {
      this.saving = false;
      if (!kept) return;
      this.changed = this.note !== typed; // edited on while it was being stored
      this.known = whole;
      if (isEmptyNote(other)) return;
      this.note = this.changed ? withOther(this.note ?? '') : whole;
      this.version++;
    });
    if (!kept) ToastService.error('笔记保存失败');
    return kept;
  }

  private show(stored?: string) {
    this.note = this.known = stored;
    this.version++;
  }
}
