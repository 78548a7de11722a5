import { validateOneOf } from '../../casting/validation';
import type { BrightnessEnum, HeavenlyStemName, StarName } from './names';

const CHOICES = {
  /** Whether the year of birth begins at the lunar new year or at the moment of 立春. */
  yearDivide: ['normal', 'exact'],
  /** The same for the lesser stars and spirits of the year. */
  horoscopeDivide: ['normal', 'exact'],
  /** Whether the nominal age goes up at the lunar new year or around the birthday. */
  ageDivide: ['normal', 'birthday'],
  /** The school: some stars and spirits stand elsewhere in the one of 中州. */
  algorithm: ['normal', 'zhongZhou'],
  /** Whether a birth from 23:00 counts to the next day or to its own. */
  dayDivide: ['forward', 'current'],
  /** A leap month counts as the month that it repeats, as the one after it, or as both, parted after its 15th day. */
  leapMonthMode: ['split', 'current', 'next'],
} as const;

type Choices = { readonly [Option in keyof typeof CHOICES]: (typeof CHOICES)[Option][number] };

export interface ZiweiEngineConfig extends Choices {
  /** Stars to which a stem gives 禄 权 科 忌 in place of the usual ones. */
  readonly mutagens?: Partial<Record<HeavenlyStemName, readonly StarName[]>>;
  /** The brightness of a star from 寅 to 丑 in place of the usual one. */
  readonly brightness?: Partial<Record<StarName, readonly (BrightnessEnum | null)[]>>;
}

export type DivideType = Choices['yearDivide'];

export function validateZiweiConfig(config: ZiweiEngineConfig) {
  for (const [name, choices] of Object.entries(CHOICES)) {
    validateOneOf<string>(config[name as keyof Choices], choices, name);
  }
  return config;
}
