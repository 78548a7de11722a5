import type { JsonObject } from '../../app/json';
import type { PreferenceValue } from '../../app/stores/preference_storage';
import { PreferenceStore, preferences } from '../../app/stores/preferences';
import type { ChartMethod } from './chart_method';
import type { SettingsStore } from './display_settings';

/** Returns the rules, the settings that affect the chart itself, with their default values. */
function defaultRules({ settings = [], rules }: Rules): Readonly<Record<string, unknown>> {
  if (rules) return rules;
  const rows = settings.filter(({ isRule }) => isRule).flatMap((section) => section.rows);
  return Object.fromEntries(rows.map((row) => [row.key, row.default]));
}

type Rules = Pick<ChartMethod, 'settings' | 'rules' | 'isInactiveRule'>;

/** Returns the rules that differ from their defaults. Saved and published charts include them. */
export function currentRules(method: Rules, store: SettingsStore = preferences): JsonObject {
  const changed: JsonObject = {};
  for (const [key, initial] of Object.entries(defaultRules(method))) {
    const value = readPreference(store, key);
    if (value !== undefined && !isEqual(value, initial)) changed[key] = value;
  }
  return changed;
}

/** Whether the rules in both stores give the same charts. */
function haveSameEffect(method: Rules, store: SettingsStore, otherStore: SettingsStore) {
  const activeRulesIn = (rulesStore: SettingsStore) => {
    const rules = currentRules(method, rulesStore);
    return Object.entries(rules).filter(([key]) => !method.isInactiveRule?.(key, rules));
  };
  return isEqual(activeRulesIn(store), activeRulesIn(otherStore));
}

const isEqual = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

export const readPreference = (store: SettingsStore, key: string): PreferenceValue | undefined =>
  store.getBool(key) ?? store.getDouble(key) ?? store.getString(key) ?? store.getStringList(key);

/**
 * Creates the settings of an open chart, with the display settings of the device and rules of its
 * own.
 *
 * Changing a rule also changes it on the device, for later charts, unless the chart belongs to
 * another user or had other rules than the device when it was opened.
 */
export function createChartSettings(
  rules: JsonObject,
  method: Rules,
  isForeign = false,
  device: SettingsStore = preferences,
): SettingsStore {
  const own = createRulesStore(rules);
  const isIsolated = isForeign || !haveSameEffect(method, own, device);
  // The device's rules include inactive ones, which may take effect later.
  const chart = isIsolated ? own : createRulesStore(currentRules(method, device));
  const keys = new Set(Object.keys(defaultRules(method)));
  const storeOf = (key: string) => (keys.has(key) ? chart : device);
  const storesOf = (key: string) =>
    keys.has(key) && !isIsolated ? [chart, device] : [storeOf(key)];
  return {
    hasOwnRules: isIsolated && keys.size > 0,
    isForeign,
    has: (key) => storeOf(key).has(key),
    getBool: (key) => storeOf(key).getBool(key),
    getDouble: (key) => storeOf(key).getDouble(key),
    getString: (key) => storeOf(key).getString(key),
    getStringList: (key) => storeOf(key).getStringList(key),
    async trySet(key, value) {
      const saved = await Promise.all(storesOf(key).map((store) => store.trySet(key, value)));
      return saved.every(Boolean);
    },
    async remove(key) {
      await Promise.all(storesOf(key).map((store) => store.remove(key)));
    },
  };
}

function createRulesStore(rules: JsonObject) {
  const store = new PreferenceStore();
  for (const [key, value] of Object.entries(rules)) void store.set(key, value as PreferenceValue);
  return store;
}
