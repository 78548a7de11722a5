import { makeAutoObservable, runInAction } from 'mobx';
import { ToastService } from '../../app/ui/toast';
import { type ChartRecordStore, chartRecords } from '../../people/chart_records';
import { isEmptyNote, joinNotes } from './note_document';

/** The note of one chart: a document of blocks as JSON text, kept with the chart's saved record. */
export class ChartNotesState {
  note?: string;
  loading = true;
  saving = false;
  /** Edited since it was loaded or saved. */
  changed = false;
  /** Counts the notes taken over from the store, so that the editor starts anew with each. */
  version = 0;
  /** The record whose note is shown; a note typed before the chart was saved belongs to none yet. */
  private shownOf?: string;

  constructor(
    private readonly recordId: () => string | undefined,
    private readonly records: ChartRecordStore = chartRecords,
  ) {
    makeAutoObservable<this, 'recordId' | 'records'>(this, { recordId: false, records: false }, { autoBind: true });
    this.load();
  }

  load() {
    const id = this.recordId();
    this.note = id ? this.records.findById(id)?.notes : undefined;
    this.shownOf = id;
    this.loading = false;
    this.changed = false;
    this.version++;
  }

  edit(note: string) {
    this.note = note;
    this.changed = true;
  }

  /** The user's own save. */
  async saveNote() {
    if (!this.recordId()) return ToastService.warning('请先保存卦象，才能保存笔记');
    if (await this.store()) ToastService.success('笔记已保存');
  }

  /** After a save of the chart: keeps an edited note, else shows the note that the record already had. */
  async followRecord() {
    if (this.changed) await this.store();
    else if (this.shownOf !== this.recordId()) this.load();
  }

  private async store(): Promise<boolean> {
    const id = this.recordId()!;
    const typed = this.note ?? '';
    const older = this.shownOf === id ? undefined : this.records.findById(id)?.notes;
    const withOlder = (note: string) => (isEmptyNote(older) ? note : joinNotes(older!, note));
    const whole = withOlder(typed);
    this.saving = true;
    const kept = await this.records.saveNote(id, whole);
    runInAction(() => {
      this.saving = false;
      if (!kept) return;
      this.changed = this.note !== typed; // edited on while it was being stored
      this.shownOf = id;
      if (isEmptyNote(older)) return;
      this.note = this.changed ? withOlder(this.note ?? '') : whole;
      this.version++;
    });
    if (!kept) ToastService.error('笔记保存失败');
    return kept;
  }
}
