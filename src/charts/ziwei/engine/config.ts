import { validateOneOf } from '../../casting/validation';
import type { BrightnessEnum, HeavenlyStemName, StarName } from './names';

const CHOICES = {
  /** Whether the year of birth begins at the lunar new year or at the moment of 立春. */
  yearDivide: ['normal', 'exact'],
  /**
   * The same for the lesser stars and spirits of the year, and for the periods of `horoscopeAt`.
   */
  horoscopeDivide: ['normal', 'exact'],
  /** Whether the nominal age increases at the lunar new year or around the birthday. */
  ageDivide: ['normal', 'birthday'],
  /** The school. 中州 places some stars and spirits differently. */
  algorithm: ['normal', 'zhongZhou'],
  /** Whether a birth from 23:00 on belongs to the next day or to its own. */
  dayDivide: ['forward', 'current'],
  /**
   * A leap month is split after its 15th day, or counts as the month that it repeats, or as the
   * next one.
   */
  leapMonthMode: ['split', 'current', 'next'],
} as const;

type Choices = { readonly [Option in keyof typeof CHOICES]: (typeof CHOICES)[Option][number] };

export interface ZiweiEngineConfig extends Choices {
  /** Overrides the stars to which a stem gives 禄 权 科 忌. */
  readonly mutagens?: Partial<Record<HeavenlyStemName, readonly StarName[]>>;
  /** Overrides the brightness of a star, from 寅 to 丑. */
  readonly brightness?: Partial<Record<StarName, readonly (BrightnessEnum | null)[]>>;
}

export type DivideType = Choices['yearDivide'];

export function validateZiweiConfig(config: ZiweiEngineConfig) {
  for (const [name, choices] of Object.entries(CHOICES)) {
    validateOneOf<string>(config[name as keyof Choices], choices, name);
  }
  return config;
}
