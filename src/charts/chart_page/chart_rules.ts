import type { JsonObject } from '../../app/json';
import type { PreferenceValue } from '../../app/stores/preference_storage';
import { PreferenceStore, preferences } from '../../app/stores/preferences';
import type { ChartMethod } from './chart_method';
import type { SettingsStore } from './display_settings';

/** The settings that decide a method's charts, as they are at first; all others are their looks. */
const defaultRules = ({ settings = [], rules }: Rules): Readonly<Record<string, unknown>> =>
  rules ??
  Object.fromEntries(settings.flatMap(({ isRule, rows }) => (isRule ? rows.map((row) => [row.key, row.default]) : [])));

type Rules = Pick<ChartMethod, 'settings' | 'rules' | 'isInactiveRule'>;

/**
 * The rules by which charts of a method go now, where they aren't those of the beginning. A saved chart keeps them, and
 * a published one brings them along.
 */
export const currentRules = (method: Rules, store: SettingsStore = preferences): JsonObject =>
  Object.fromEntries(
    Object.entries(defaultRules(method)).flatMap(([key, initial]) => {
      const value = readPreference(store, key);
      return value === undefined || isEqual(value, initial) ? [] : [[key, value]];
    }),
  );

/** Whether charts are drawn alike by the rules of both. */
function haveSameEffect(method: Rules, ...stores: [SettingsStore, SettingsStore]) {
  const [one, other] = stores.map((store) => {
    const rules = currentRules(method, store);
    return Object.entries(rules).filter(([key]) => !method.isInactiveRule?.(key, rules));
  });
  return isEqual(one, other);
}

const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

export const readPreference = (store: SettingsStore, key: string): PreferenceValue | undefined =>
  store.getBool(key) ?? store.getDouble(key) ?? store.getString(key) ?? store.getStringList(key);

/**
 * The settings of an open chart: its looks are those of the device, its rules its own. A rule that is changed in the chart
 * changes on the device, too, for the next charts. It doesn't when the chart is somebody else's, or went by other rules than
 * the device as it was opened.
 */
export function createChartSettings(
  rules: JsonObject,
  method: Rules,
  isForeign = false,
  device: SettingsStore = preferences,
): SettingsStore {
  const own = createRulesStore(rules);
  const isIsolated = isForeign || !haveSameEffect(method, own, device);
  const chart = isIsolated ? own : createRulesStore(currentRules(method, device)); // with those that may act later
  const keys = new Set(Object.keys(defaultRules(method)));
  const storeOf = (key: string) => (keys.has(key) ? chart : device);
  const storesOf = (key: string) => (keys.has(key) && !isIsolated ? [chart, device] : [storeOf(key)]);
  return {
    hasOwnRules: isIsolated && keys.size > 0,
    isForeign,
    has: (key) => storeOf(key).has(key),
    getBool: (key) => storeOf(key).getBool(key),
    getDouble: (key) => storeOf(key).getDouble(key),
    getString: (key) => storeOf(key).getString(key),
    getStringList: (key) => storeOf(key).getStringList(key),
    trySet: async (key, value) =>
      (await Promise.all(storesOf(key).map((store) => store.trySet(key, value)))).every(Boolean),
    remove: async (key) => void (await Promise.all(storesOf(key).map((store) => store.remove(key)))),
  };
}

function createRulesStore(rules: JsonObject) {
  const store = new PreferenceStore();
  for (const [key, value] of Object.entries(rules)) void store.set(key, value as PreferenceValue);
  return store;
}
