import { compareStructural, reaction, runInAction } from 'mobx';
import type { JsonObject } from '../../app/json';
import { observe } from '../../app/observe';
import type { ChartRecord } from '../records/chart_record';
import type { ChartRecordStore } from '../records/chart_record_store';
import { asUpdateOf } from '../records/duplicate_charts';
import { findDuplicate, type SaveOutcome, saveChart } from '../records/save_chart';

/**
 * The record in which an open chart is saved. While the chart is open, imports and other browser
 * tabs may correct the record, merge it into another one, or delete it.
 */
export class SavedChart {
  /** The chart as last opened or saved in this browser tab. */
  private base?: ChartRecord;

  constructor(
    private readonly records: ChartRecordStore,
    /** Undefined until the chart is saved for the first time. */
    public id: string | undefined,
    /** Whether the open chart has newer birth data than its record. Saving it updates the record. */
    public isCastAnew: boolean,
  ) {
    observe(this);
  }

  private get record() {
    return this.id === undefined ? undefined : this.records.findById(this.id);
  }

  get isSaved() {
    return !this.isCastAnew && this.record !== undefined;
  }

  private get isDeleted() {
    return !this.isCastAnew && this.id !== undefined && !this.record;
  }

  /** Sets the chart as it was opened, from which `save` recognizes what was changed since. */
  setBase(chart: ChartRecord) {
    this.base = chart;
  }

  /** Saves a chart. Resolves to undefined if it can't be stored. */
  async save(chart: ChartRecord): Promise<SaveOutcome | undefined> {
    const outcome = await saveChart(this.records, this.mergeWithRecord(chart), this.id);
    if (!outcome) return undefined;
    runInAction(() => {
      this.id = outcome.record.id;
      this.isCastAnew = false;
      this.base = chart;
    });
    return outcome;
  }

  /** Preserves what wasn't changed in this browser tab, since an import may have corrected it. */
  private mergeWithRecord(chart: ChartRecord): ChartRecord {
    const { base, record } = this;
    if (!record || !base) return chart;
    const isInputUnchanged = base.copyWith({ rules: chart.rules }).sameContent(chart);
    const areRulesUnchanged = compareStructural(base.rules, chart.rules);
    return (isInputUnchanged ? record : chart).copyWith({
      rules: areRulesUnchanged ? (record.rules ?? chart.rules) : chart.rules,
    });
  }

  /** Saves changed rules in the record, if there is one, with the current time. */
  async saveRules(rules: JsonObject, previousRules: JsonObject) {
    const { record } = this;
    if (!record) return;
    const changes = { rules, savedTime: undefined, notes: undefined }; // preserves the stored note
    // Records of earlier versions have no rules, and would count as unchanged.
    await this.records.save(
      asUpdateOf(record.copyWith({ rules: previousRules }), record.copyWith(changes)),
    );
  }

  /**
   * Switches to the identical record when another browser tab merges this one into it. If that one
   * has other rules, the chart becomes unsaved instead.
   */
  watchMerges(currentChart: () => ChartRecord): () => void {
    return reaction(
      () => this.isDeleted,
      async (isDeleted) => {
        if (!isDeleted) return;
        const duplicate = await findDuplicate(currentChart(), this.records);
        if (!duplicate) return;
        await this.records.loadNote(duplicate.id);
        runInAction(() => {
          if (this.isDeleted) this.id = duplicate.id; // otherwise it was saved in the meantime
        });
      },
    );
  }
}
