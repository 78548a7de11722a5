import type { PreferenceValue } from '../../app/stores/preference_storage';
import { preferences } from '../../app/stores/preferences';
import { keepSettings } from '../../app/ui/keep_settings';
import { ToastService } from '../../app/ui/toast';
import { type SettingsStore, storedValue } from '../frame/published_settings';
import {
  DEFAULT_QIZHENG_SETTINGS,
  LARGEST_ANGLE,
  type QizhengSettings,
  soundSettings,
  type Toggles,
} from './engine/settings';

/** Under which key the device keeps each setting; a change writes only its own. */
const KEYS = {
  chartSystem: 'pz',
  coordinateSystem: 'hc',
  theme: 'zhuti3',
  layoutDirection: 'zhuti1',
  chartMode: 'zhuti',
  heavenPlateRotation: 'tianpan',
  splitZiHour: 'zishi',
  convertSummerTime: 'xialing',
  solarTermMethod: 'qisuo',
  lunarNodeMethod: 'nanbei',
  lunarApsisMethod: 'yuany',
  ziqiMethod: 'ziqi',
  huayaoMethod: 'huayao',
  huayaoTenGods: 'huayao_shishen',
  childLimitMode: 'tongxian',
  ageMode: 'suishu',
  minorLimitChange: 'xiaoxian',
  dayNightRule: 'zhouye',
  lifePalaceMethod: 'liming',
  bodyPalaceMethod: 'anshen',
  luojiReversed: 'luoji',
  dateSelectionLifeMethod: 'lplm',
  fixedLifePalace: 'minggong',
  leapMethod: 'runfa',
  asterismMode: 'xingguan',
  skyChartStyle: 'tiantu',
  customMansionSource: 'pzxiu',
  customPalaceSource: 'pzgong',
  customPositioning: 'pzjie',
  starOffsets: 'gong_xingdu',
  customPalaceWidths: 'gong_gongdu',
  customMansionWidths: 'gong_xiudu',
  topStarOrb: 'dingd',
  precessionCorrection: 'suicha',
  renDunMode: 'rendun',
  compassMovingPlate: 'lp',
  compassSunCorrection: 'lpxt',
  compassMountainPlate: 'lps',
  compassNorthReference: 'lpz',
  compassFiveElements: 'lpwx',
  facingMountainDegree: 'lp_input',
  magneticDeclination: 'lp_magnetic',
  autoDeclination: 'lp_auto',
} as const satisfies Partial<Record<keyof QizhengSettings, string>>;

/** Each switch of these has a key of its own: this, and the id of the switch. */
const SWITCH_KEYS = {
  displayItems: 'xianshi_',
  skyChartToggles: 'tuset_',
  natalShensha: 'shensha_',
  yearShensha: 'lnshensha_',
  heavenPlateShensha: 'tpshensha_',
} as const satisfies Partial<Record<keyof QizhengSettings, string>>;

export type SettingField = keyof typeof KEYS;
export type SwitchField = keyof typeof SWITCH_KEYS;
export type SettingChanges = Partial<Pick<QizhengSettings, SettingField>>;

const keyOf = (field: SettingField) => `qzsy_${KEYS[field]}`;
const switchKey = (field: SwitchField, id: string) => `qzsy_${SWITCH_KEYS[field]}${id}`;

/** An old default of the offsets, which stands for none. Who types a 3 today has it stored without the point. */
const OLD_OFFSETS = ['0.0', '0.0', '0.0', '3.0', ...new Array<string>(8).fill('0.0')].join();

/** What a chart is cast with; a stored value that is missing, odd or out of range counts as the default. */
export function storedSettings(store: SettingsStore = preferences): QizhengSettings {
  const single = Object.keys(KEYS).map((field) => [field, readSetting(store, field as SettingField)]);
  const switches = Object.keys(SWITCH_KEYS).map((field) => [field, readSwitches(store, field as SwitchField)]);
  return soundSettings(Object.fromEntries([...single, ...switches]));
}

function readSetting(store: SettingsStore, field: SettingField): unknown {
  const key = keyOf(field);
  const initial = DEFAULT_QIZHENG_SETTINGS[field];
  if (typeof initial === 'boolean') return store.getBool(key);
  if (typeof initial === 'number') return store.getDouble(key);
  const list = store.getTextList(key);
  return field === 'starOffsets' && list?.join() === OLD_OFFSETS ? undefined : list?.map(readDegrees);
}

/** One unreadable number leaves the others of its list as they are. */
function readDegrees(text: string) {
  const degrees = Number(text);
  return Math.abs(degrees) <= LARGEST_ANGLE ? degrees : 0;
}

const readSwitches = (store: SettingsStore, field: SwitchField): Toggles =>
  Object.fromEntries(Object.keys(DEFAULT_QIZHENG_SETTINGS[field]).map((id) => [id, isSwitchedOn(field, id, store)]));

/** One switch alone, for a view that follows no other. */
export const isSwitchedOn = (field: SwitchField, id: string, store: SettingsStore = preferences): boolean =>
  store.getBool(switchKey(field, id)) ?? DEFAULT_QIZHENG_SETTINGS[field][id];

type Entries = readonly (readonly [key: string, value: PreferenceValue | undefined])[];

/** Keeps what is changed; however much it is, the chart is computed once. A message given with it offers the way back. */
function keep(entries: Entries, store: SettingsStore, message?: string) {
  const before = entries.map(([key]) => [key, storedValue(store, key)] as const);
  if (message) ToastService.info(message, { label: '撤销', run: () => void keepSettings(before, store) });
  return keepSettings(entries, store);
}

export const changeSettings = (changes: SettingChanges, store: SettingsStore = preferences, message?: string) =>
  keep(
    Object.entries(changes).map(([field, value]) => [keyOf(field as SettingField), valueToStore(value)]),
    store,
    message,
  );

export const changeSwitches = (
  field: SwitchField,
  changes: Toggles,
  store: SettingsStore = preferences,
  message?: string,
) =>
  keep(
    Object.entries(changes).map(([id, on]) => [switchKey(field, id), on]),
    store,
    message,
  );

export const ALL_KEYS: readonly string[] = [
  ...Object.keys(KEYS).map((field) => keyOf(field as SettingField)),
  ...Object.keys(SWITCH_KEYS).flatMap((field) =>
    Object.keys(DEFAULT_QIZHENG_SETTINGS[field as SwitchField]).map((id) => switchKey(field as SwitchField, id)),
  ),
];

/** Everything as at first, but that 星耀参数 is on from then on. */
export function restoreSettings(store: SettingsStore = preferences) {
  const cleared = ALL_KEYS.filter(store.has).map((key) => [key, undefined] as const);
  return keep([...cleared, [switchKey('displayItems', '6'), true]], store, '已还原全部设置');
}

/** Numbers in lists are kept as texts. */
const valueToStore = (value: unknown) => (Array.isArray(value) ? value.map(String) : (value as PreferenceValue));
