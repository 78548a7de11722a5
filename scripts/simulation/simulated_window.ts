import { reaction } from 'mobx';
import { vi } from 'vitest';
import type { AsyncResource } from '../../src/app/net/async_resource';
import type { Layer } from '../../src/app/shell/pages';
import { MemoryStorage } from '../../src/app/stores/preference_storage';
import type { SecondTabbarState } from '../../src/charts/chart_page/second_tabbar_state';
import type { BlockEditorState } from '../../src/documents/editor/block_editor_state';
import { loadNoteDocument } from '../../src/documents/load_note';

/** The state that the windows of one browser share. */
export class Device {
  storage = new MemoryStorage();
  readonly channels = new Set<Channel>();

  constructor(
    readonly name: string,
    readonly width: number,
  ) {}
}

let activeWindow: SimulatedWindow;

/** Mocks `BroadcastChannel`: delivers messages to the other windows of the same device. */
class Channel extends EventTarget {
  onmessage?: (event: Event) => void;
  readonly window = activeWindow;

  constructor(readonly name: string) {
    super();
    activeWindow.device.channels.add(this);
  }

  postMessage(data: unknown) {
    for (const one of this.window.device.channels) {
      if (one.window === this.window || one.name !== this.name) continue;
      const event = Object.assign(new Event('message'), { data });
      queueMicrotask(() => one.dispatchEvent(event) && one.onmessage?.(event));
    }
  }
}

/**
 * Loads new instances of the application's modules, since each window has its own state, as in a
 * browser.
 */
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

/** An open chart, with the editor of its note. */
export interface OpenChart {
  layer: Layer;
  state: SecondTabbarState;
  editor: BlockEditorState;
  end(): void;
}

/**
 * A window of the application without views, which runs the actions behind its buttons one after
 * another.
 */
export class SimulatedWindow<Own extends Device = Device> {
  charts: OpenChart[] = [];
  private readonly events = new EventTarget();

  private constructor(
    readonly device: Own,
    readonly name: string,
    readonly modules: Modules,
  ) {}

  static async create<Own extends Device>(device: Own, name: string) {
    return new SimulatedWindow(device, name, await loadModules());
  }

  /** Runs an action, and waits until its effects in all windows are complete. */
  async act<T>(action: (modules: Modules) => T | Promise<T>): Promise<T> {
    activeWindow = this;
    vi.stubGlobal(
      'window',
      Object.assign(this.events, { innerWidth: this.device.width, innerHeight: 900 }),
    );
    let result: { value: T } | undefined;
    const pending = Promise.resolve(action(this.modules)).then((value) => (result = { value }));
    for (let rounds = 0; rounds < 50 && !result; rounds++) {
      for (let i = 0; i < 4; i++) {
        await new Promise(setImmediate);
        vi.advanceTimersByTime(300);
      }
      await Promise.race([pending, new Promise(setImmediate)]);
    }
    if (!result) throw new Error(`The action hangs: ${action}`);
    return result.value;
  }

  /** Loads the page, which restores unsaved charts of closed windows. */
  async open() {
    const { pages, preferences } = this.modules;
    for (const channel of this.device.channels) {
      if (channel.window === this && channel.name === 'preferences') {
        this.device.channels.delete(channel);
      }
    }
    for (const { id } of [...pages.stack, ...pages.overlays]) pages.remove(id);
    Reflect.get(preferences, 'lazyLoads').clear();
    await this.act(() => preferences.load(this.device.storage));
    await this.act(({ restoreUnsavedCharts }) => void restoreUnsavedCharts());
    await this.act(({ chartRecords }) => chartRecords.compact());
  }

  /** Shows charts that were opened since the last call, and returns them. */
  async showOpened(): Promise<OpenChart[]> {
    const knownCharts = this.charts;
    for (const layer of this.modules.pages.openPages) {
      if (knownCharts.some((chart) => chart.layer === layer)) continue;
      const { props } = layer.view as {
        props: { state?: SecondTabbarState; resource?: AsyncResource<SecondTabbarState> };
      };
      const state = props.state ?? (await this.act(() => props.resource!.get()));
      const { notes, life } = state;
      const currentNote = () => loadNoteDocument(notes.note).document;
      const saveChange = (document: ReturnType<typeof currentNote>) =>
        notes.edit(() => JSON.stringify(document.toJson()));
      await this.act(() => void state.start());
      const editor = new this.modules.BlockEditorState(currentNote(), saveChange);
      const stop = reaction(
        () => notes.version,
        () => editor.applyRemoteDocument(currentNote()),
      );
      const end = () => {
        stop();
        life.end();
      };
      this.charts = [...this.charts, { layer, state, editor, end }];
    }
    return this.charts.filter((chart) => !knownCharts.includes(chart));
  }

  /** Ends everything at once, as when a phone discards the page. */
  async close() {
    await this.act(() => {
      for (const { end } of this.charts) end();
    });
    this.charts = [];
  }

  /**
   * Goes back from a chart, and confirms the dialog that may open. On a phone, going back first
   * leads to the chart's tab.
   */
  async leave({ layer, end }: OpenChart, answer: 'save' | 'leave') {
    const { pages } = this.modules;
    let mayLeave = false;
    const goBack = async () => {
      mayLeave = await layer.onBack!();
    };
    for (let attempts = 0; !mayLeave; attempts++) {
      if (attempts > 3) throw new Error('The chart did not close');
      await this.act(() => void goBack());
      const dialog = pages.openOverlays.at(-1);
      if (dialog) await this.act(() => this.closeLayer(dialog, answer));
    }
    end();
    this.charts = this.charts.filter((chart) => chart.layer !== layer);
    await this.act(() => this.closeLayer(layer));
  }

  private closeLayer({ id }: Layer, answer?: string) {
    this.modules.pages.close(id, answer);
    this.modules.pages.remove(id);
  }
}

/** Advances the fake clock. */
export const advanceTime = (ms: number) => vi.advanceTimersByTime(ms);

/**
 * Call this after all windows have loaded their modules, since some of these access the document
 * while loading.
 */
export function installFakeBrowser() {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  vi.stubGlobal('BroadcastChannel', Channel);
  vi.stubGlobal(
    'document',
    Object.assign(new EventTarget(), { hidden: false, querySelectorAll: () => [] }),
  );
}
