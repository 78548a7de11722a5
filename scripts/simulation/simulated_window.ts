import { reaction } from 'mobx';
import { vi } from 'vitest';
import type { Layer } from '../../src/app/shell/pages';
import { MemoryStorage } from '../../src/app/stores/preference_storage';
import type { SecondTabbarState } from '../../src/charts/chart_page/second_tabbar_state';
import type { BlockEditorState } from '../../src/documents/editor/block_editor_state';
import { loadNoteDocument } from '../../src/documents/load_note';

/** What two windows of one browser share. */
export class Device {
  storage = new MemoryStorage();
  readonly channels = new Set<Channel>();

  constructor(
    readonly name: string,
    readonly width: number,
  ) {}
}

let acting: SimulatedWindow;

/** Reaches the other windows of the same device. */
class Channel extends EventTarget {
  onmessage?: (event: Event) => void;
  readonly window = acting;

  constructor(readonly name: string) {
    super();
    acting.device.channels.add(this);
  }

  postMessage(data: unknown) {
    for (const one of this.window.device.channels) {
      if (one.window === this.window || one.name !== this.name) continue;
      const event = Object.assign(new Event('message'), { data });
      queueMicrotask(() => one.dispatchEvent(event) && one.onmessage?.(event));
    }
  }
}

/** Each window has modules of its own, as in a browser, and with them its own memory. */
async function loadModules() {
  vi.resetModules();
  const modules = {
    ...(await import('../../src/app/shell/pages')),
    ...(await import('../../src/app/stores/preferences')),
    ...(await import('../../src/app/ui/toast')),
    ...(await import('../../src/calendar_core/core/local_date_time')),
    ...(await import('../../src/charts/bazi/method')),
    ...(await import('../../src/charts/forms/chart_form_state')),
    ...(await import('../../src/charts/forms/owner_section')),
    ...(await import('../../src/charts/chart_page/open_chart')),
    ...(await import('../../src/charts/methods')),
    ...(await import('../../src/charts/open_record')),
    ...(await import('../../src/charts/restore_unsaved_charts')),
    ...(await import('../../src/charts/qimen/engine/options')),
    ...(await import('../../src/charts/qimen/method')),
    ...(await import('../../src/charts/records/import_export')),
    ...(await import('../../src/charts/records/chart_record_store')),
    ...(await import('../../src/charts/records/chart_record')),
    ...(await import('../../src/charts/records/shu_shu_type')),
    ...(await import('../../src/charts/records/chart_client')),
    ...(await import('../../src/documents/editor/block_editor_state')),
    ...(await import('../../src/documents/editor/shortcuts')),
    ...(await import('../../src/people/birth_records')),
  };
  for (const { code } of modules.chartMethods) await code.get();
  return modules;
}
type Modules = Awaited<ReturnType<typeof loadModules>>;

/** An open chart with the editor of its note, as its page shows them. */
export interface OpenChart {
  layer: Layer;
  state: SecondTabbarState;
  editor: BlockEditorState;
  end(): void;
}

/** A window of the application without its views: the steps behind its buttons, one after another. */
export class SimulatedWindow<Own extends Device = Device> {
  charts: OpenChart[] = [];
  private readonly events = new EventTarget();

  private constructor(
    readonly device: Own,
    readonly name: string,
    readonly modules: Modules,
  ) {}

  static async on<Own extends Device>(device: Own, name: string) {
    return new SimulatedWindow(device, name, await loadModules());
  }

  /** Takes a step, and waits until everything that comes of it in all windows is done. */
  async act<T>(step: (modules: Modules) => T | Promise<T>): Promise<T> {
    acting = this;
    vi.stubGlobal('window', Object.assign(this.events, { innerWidth: this.device.width, innerHeight: 900 }));
    let answer: { value: T } | undefined;
    const done = Promise.resolve(step(this.modules)).then((value) => (answer = { value }));
    for (let rounds = 0; rounds < 50 && !answer; rounds++) {
      for (let i = 0; i < 4; i++) {
        await new Promise(setImmediate);
        vi.advanceTimersByTime(300);
      }
      await Promise.race([done, new Promise(setImmediate)]);
    }
    if (!answer) throw new Error(`It hangs: ${step}`);
    return answer.value;
  }

  /** Loads the page, which goes on with what a closed window has left. */
  async open() {
    const { pages, preferences } = this.modules;
    for (const channel of this.device.channels)
      if (channel.window === this && channel.name === 'preferences') this.device.channels.delete(channel);
    for (const { id } of [...pages.stack, ...pages.overlays]) pages.remove(id);
    Reflect.get(preferences, 'followed').clear();
    await this.act(() => preferences.load(this.device.storage));
    await this.act(({ restoreUnsavedCharts }) => void restoreUnsavedCharts());
    await this.act(({ chartRecords }) => chartRecords.compact());
  }

  /** Shows the charts that were opened since. */
  async showOpened(): Promise<OpenChart[]> {
    const known = this.charts;
    for (const layer of this.modules.pages.openPages) {
      if (known.some((chart) => chart.layer === layer)) continue;
      const { props } = layer.view as {
        props: { state?: SecondTabbarState; of?: { get(): Promise<SecondTabbarState> } };
      };
      const state = props.state ?? (await this.act(() => props.of!.get()));
      const { notes, life } = state;
      const noteNow = () => loadNoteDocument(notes.note).document;
      const change = (document: ReturnType<typeof noteNow>) => notes.edit(() => JSON.stringify(document.toJson()));
      await this.act(() => void state.start());
      const editor = new this.modules.BlockEditorState(noteNow(), change);
      const stop = reaction(
        () => notes.version,
        () => editor.applyRemoteDocument(noteNow()),
      );
      const end = () => {
        stop();
        life.end();
      };
      this.charts = [...this.charts, { layer, state, editor, end }];
    }
    return this.charts.filter((chart) => !known.includes(chart));
  }

  /** Everything goes at once, as when a phone drops the page. */
  async close() {
    await this.act(() => {
      for (const { end } of this.charts) end();
    });
    this.charts = [];
  }

  /** Goes back from a chart, and answers the question that may come. A phone shows the chart itself first. */
  async leave({ layer, end }: OpenChart, answer: 'save' | 'leave') {
    const { pages } = this.modules;
    for (let mayLeave = false, times = 0; !mayLeave; times++) {
      if (times > 3) throw new Error('The chart stays open');
      await this.act(() => void Promise.resolve(layer.onBack!()).then((value) => (mayLeave = value)));
      const question = pages.openOverlays.at(-1);
      if (question) await this.act(() => this.shut(question, answer));
    }
    end();
    this.charts = this.charts.filter((chart) => chart.layer !== layer);
    await this.act(() => this.shut(layer));
  }

  private shut({ id }: Layer, answer?: string) {
    this.modules.pages.close(id, answer);
    this.modules.pages.remove(id);
  }
}

/** Lets time go by, in milliseconds. */
export const advanceTime = (ms: number) => vi.advanceTimersByTime(ms);

/** To be called when all windows have their modules: some of these look at the document as they load. */
export function installFakeBrowser() {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  vi.stubGlobal('BroadcastChannel', Channel);
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false, querySelectorAll: () => [] }));
}
