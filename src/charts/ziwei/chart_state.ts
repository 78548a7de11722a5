import { compareStructural, computed, computedStruct, observableStruct } from 'mobx';
import { minuteNowInChina } from '../../app/clock';
import { observe } from '../../app/observe';
import { ToastService } from '../../app/ui/toast';
import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { OUT_OF_RANGE_MESSAGE } from '../casting/casting_error';
import type { DisplaySettings } from '../chart_page/display_settings';
import { type Zoomable, ZoomTransform } from '../components/pan_zoom';
import type { ChartOwner } from '../forms/chart_owner';
import { castZiwei } from './cast';
import { yearNumberAt } from './engine/birth_facts';
import { starsOf } from './engine/palaces';
import {
  agePeriod,
  childhoodPeriod,
  daysOf,
  decadesOf,
  hoursOf,
  monthsOf,
  mutagensOfStem,
  type PeriodLayer,
  periodLayerOf,
  type StemMutagens,
  yearsOf,
} from './period_lists';
import { ziweiConfigOf } from './settings';

/** The drawings of a chart, and the number of period levels that each can show. */
export const DRAWINGS = ['飞星', '三合', '四化'] as const;
const LEVEL_COUNTS = { 飞星: 2, 三合: 5, 四化: 2 };

export type ZiweiDrawing = (typeof DRAWINGS)[number];

/**
 * The layers of the legend: 本 is the chart itself, the others are the selected periods of the five
 * levels.
 */
export const LAYERS = ['本', '限', '年', '月', '日', '时'] as const;
const LAST_LAYER = LAYERS.length - 1;
const MAX_VISIBLE_LAYERS = 3;

/** Whether personal data is hidden (隐), shared by all drawings of an open chart. */
class Privacy {
  masked = false;

  constructor() {
    observe(this);
  }

  toggle() {
    this.masked = !this.masked;
  }
}

/** State of an open 紫微斗数 chart. Each drawing has its own time and selection. */
export class ZiweiChartState {
  readonly boards: readonly ZiweiBoardState[];

  constructor(
    readonly owner: ChartOwner,
    readonly settings: DisplaySettings,
  ) {
    const privacy = new Privacy();
    this.boards = DRAWINGS.map((drawing) => new ZiweiBoardState(owner, settings, drawing, privacy));
    void this.boards[0].cast; // throws beyond the calendar, so that no page opens
  }
}

/** In pixels. */
export interface Size {
  width: number;
  height: number;
}

/** The user's selection on a board. */
interface BoardSelection {
  palace?: number;
  /** The indexes of the selected 大限, 流年, 流月, 流日 and 流时, as far as there are any. */
  path: readonly number[];
  /** The last of the layers whose mutagens are shown. */
  lastLayer: number;
}

const NO_SELECTION: BoardSelection = { path: [], lastLayer: 0 };

/**
 * State of one drawing of a chart: the time it is cast for, the selected periods and the selected
 * palace.
 */
export class ZiweiBoardState {
  time: LocalDateTime;
  /** Where 命宫 is: 天 0, 地 1, 人 2. */
  variant = 0;
  /** Measured by the view. It changes with the window and the zoom. */
  palaceSize: Size = { width: 0, height: 0 };
  readonly zoom: Zoomable = { transform: new ZoomTransform() };
  private savedSelection = { key: '', selection: NO_SELECTION };
  private previousPalace?: number;
  /**
   * One value per palace, so that a tap re-renders only the palaces in which a star gets a mutagen.
   */
  private readonly flownMutagens = Array.from({ length: 12 }, (_, index) =>
    computed(() => this.findFlownMutagens(index), { equals: compareStructural }),
  );

  constructor(
    readonly owner: ChartOwner,
    private readonly settings: DisplaySettings,
    readonly drawing: ZiweiDrawing,
    readonly privacy = new Privacy(),
  ) {
    this.time = owner.birthTime;
    observe(this, {
      config: computedStruct,
      currentPeriods: computedStruct,
      palaceSize: observableStruct,
    });
  }

  private get config() {
    return ziweiConfigOf(this.settings);
  }

  get cast() {
    return castZiwei(this.owner, this.config, { time: this.time, variant: this.variant });
  }

  get chart() {
    return this.cast.chart;
  }

  /** Identifies the chart of a selection. Another time or other rules discard the selection. */
  private get key() {
    return JSON.stringify([this.time, this.variant, this.config]);
  }

  private get selection() {
    return this.savedSelection.key === this.key ? this.savedSelection.selection : NO_SELECTION;
  }

  private updateSelection(changes: Partial<BoardSelection>) {
    this.savedSelection = { key: this.key, selection: { ...this.selection, ...changes } };
  }

  get palace() {
    return this.selection.palace;
  }

  get hasSelection() {
    return this.palace !== undefined;
  }

  get path() {
    return this.selection.path;
  }

  get levelCount() {
    return LEVEL_COUNTS[this.drawing];
  }

  /** Selects a palace, or deselects the selected one. */
  tapPalace(index: number) {
    this.updateSelection({ palace: index === this.palace ? undefined : index });
  }

  /** Called before each tap on the board, even beside the palaces. */
  rememberPalace() {
    this.previousPalace = this.palace;
  }

  /** Reverts the first tap of a double tap. */
  undoTap() {
    this.updateSelection({ palace: this.previousPalace });
  }

  /** Selects a period, or deselects the selected one. Clears the levels below it. */
  selectPeriod(level: number, index: number) {
    const isSelected = this.path[level] === index;
    const path = [...this.path.slice(0, level), ...(isSelected ? [] : [index])];
    this.updateSelection({ path, lastLayer: path.length });
  }

  /** Shows a layer between its neighbors, and selects the first periods that this needs. */
  focusLayer(layer: number) {
    const lastLayer = Math.min(Math.max(layer + 1, MAX_VISIBLE_LAYERS - 1), LAST_LAYER);
    const missing = Math.min(lastLayer, this.levelCount) - this.path.length;
    this.updateSelection({
      lastLayer,
      path: [...this.path, ...Array(Math.max(missing, 0)).fill(0)],
    });
  }

  isLayerShown(layer: number) {
    const { lastLayer } = this.selection;
    return layer <= lastLayer && layer > lastLayer - MAX_VISIBLE_LAYERS;
  }

  /** Casts the chart for another time (上日, 下日, 上时 and 下时), as far as the calendar goes. */
  moveTime(hours: number) {
    const before = this.time;
    try {
      this.time = before.plusMinutes(60 * hours);
      void this.cast; // throws beyond the calendar
    } catch {
      this.time = before;
      ToastService.info(OUT_OF_RANGE_MESSAGE);
    }
  }

  cycleVariant() {
    this.variant = (this.variant + 1) % 3;
  }

  setPalaceSize(size: Size) {
    this.palaceSize = size;
  }

  get decades() {
    return decadesOf(this.chart);
  }

  get decade() {
    return this.decades[this.path[0]];
  }

  get years() {
    return this.decade ? yearsOf(this.chart, this.decade) : [];
  }

  get year() {
    return this.years[this.path[1]];
  }

  get months() {
    return this.year ? monthsOf(this.chart, this.year) : [];
  }

  get month() {
    return this.months[this.path[2]];
  }

  get days() {
    return this.month ? daysOf(this.month) : [];
  }

  get day() {
    return this.days[this.path[3]];
  }

  get hours() {
    return this.day ? hoursOf(this.day) : [];
  }

  get hour() {
    return this.hours[this.path[4]];
  }

  /** The index of the current period in each list, -1 if the list doesn't contain it. */
  get currentPeriods() {
    const now = minuteNowInChina();
    const today = now.date.dayNumber;
    const age = yearNumberAt(now, this.config.yearDivide) - this.chart.birthYear + 1;
    return [
      this.decades.findIndex(({ range: [first, last] }) => first <= age && age <= last),
      this.years.findIndex((year) => year.age === age),
      this.months.findIndex(
        ({ month }) =>
          month.firstDayNumber <= today && today < month.firstDayNumber + month.dayCount,
      ),
      this.days.findIndex(({ dayNumber }) => dayNumber === today),
    ];
  }

  /** The selected periods as layers over the chart. 小限 is selected with the year. */
  get layers(): PeriodLayers {
    const { chart, decade, year, month, day, hour } = this;
    return {
      decade:
        decade &&
        periodLayerOf(
          chart,
          decade.isChildhood ? childhoodPeriod(chart, year?.age) : decade,
          'decadal',
        ),
      year: year && periodLayerOf(chart, year, 'yearly'),
      age: year && periodLayerOf(chart, agePeriod(chart, year.age)),
      month: month && periodLayerOf(chart, month, 'monthly'),
      day: day && periodLayerOf(chart, day, 'daily'),
      hour: hour && periodLayerOf(chart, hour, 'hourly'),
    };
  }

  /** The periods whose mutagens and stars are shown. */
  get shownLayers(): [PeriodName, PeriodLayer][] {
    return PERIODS.flatMap(([name, layer]) => {
      const periodLayer = this.isLayerShown(layer) && this.layers[name];
      return periodLayer ? [[name, periodLayer]] : [];
    });
  }

  /** The mutagens that the stem of each palace gives. */
  get stemMutagens() {
    return this.chart.palaces.map((palace) => mutagensOfStem(this.chart, palace.heavenlyStem));
  }

  private findFlownMutagens(index: number): StemMutagens {
    const mutagens = this.palace === undefined ? [] : [...this.stemMutagens[this.palace]];
    const stars = starsOf(this.chart.palaces[index]);
    return new Map(mutagens.filter(([name]) => stars.some((star) => star.name === name)));
  }

  get soulPalaceIndex() {
    return this.chart.palaces.findIndex(({ name }) => name === 'soulPalace');
  }

  /** Returns the mutagens that the stem of the selected palace gives to the stars of a palace. */
  flownMutagensIn(index: number): StemMutagens {
    return this.flownMutagens[index].get();
  }
}

export type PeriodName = 'decade' | 'year' | 'age' | 'month' | 'day' | 'hour';
export type PeriodLayers = Readonly<Record<PeriodName, PeriodLayer | undefined>>;

/** The periods, each with its layer in the legend. */
const PERIODS = [
  ['decade', 1],
  ['year', 2],
  ['age', 2],
  ['month', 3],
  ['day', 4],
  ['hour', 5],
] as const;
