import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { MAX_YEAR } from '../../../calendar_core/core/solar_date';
import { CastingError } from '../../casting/casting_error';
import {
  validateInteger,
  validateLocalDateTime,
  validateUserChoice,
} from '../../casting/validation';

/** 换将: at which solar terms the month general changes. */
export const MONTH_GENERAL_METHODS = ['中气', '交节'] as const;
export const NOBLE_METHODS = [
  '甲戊庚牛羊（壬癸蛇兔）',
  '甲戊庚牛羊（壬癸兔蛇）',
  '甲羊戊庚牛（壬兔癸蛇）',
] as const;
export const NOBLE_TYPES = ['卯酉区分', '白天', '黑夜'] as const;
export const HARM_METHODS = ['涉害深度法', '直取孟仲季'] as const;

export interface DaliurenOptions {
  /** The terms at which the month general changes. */
  changeMethod: (typeof MONTH_GENERAL_METHODS)[number];
  /** The verse that places the noble, and whether its day or night part applies. */
  nobleMethod: (typeof NOBLE_METHODS)[number];
  nobleType: (typeof NOBLE_TYPES)[number];
  harmMethod: (typeof HARM_METHODS)[number];
  /** 活时: digits that replace the hour, 1 for 子; empty for the actual hour. */
  activeTime: string;
}

export interface DaliurenRequest extends DaliurenOptions {
  characterName: string;
  characterBirthTime: LocalDateTime | null;
  question: string;
  divineTime: LocalDateTime;
  /** The year of birth; 0 or less if unknown. */
  selectedYear: number;
  /** Any value except 男 and 女 omits 行年. */
  selectedGender: string;
}

/** A request as stored, both moments in ISO 8601 without a time zone. */
export type DaliurenParams = Omit<DaliurenRequest, 'characterBirthTime' | 'divineTime'> & {
  characterBirthTime: string | null;
  divineTime: string;
};

export const initialDaliurenOptions: DaliurenOptions = {
  changeMethod: '中气',
  nobleMethod: NOBLE_METHODS[0],
  nobleType: '卯酉区分',
  harmMethod: '涉害深度法',
  activeTime: '',
};

/** Describes the casting options for the chart's header and card. Old records may lack some. */
export function daliurenMethodTexts(
  options: { readonly [Key in keyof DaliurenOptions]?: string },
): string[] {
  const { changeMethod, nobleMethod, nobleType, harmMethod, activeTime } = options;
  const texts = [
    changeMethod,
    nobleMethod,
    nobleType,
    harmMethod,
    activeTime && `活时(${activeTime})`,
  ];
  return texts.filter((text): text is string => !!text);
}

/** Misspelling of the third verse by old versions. */
const MISSPELLED_NOBLE_METHOD = '甲羊午戊牛（壬兔癸蛇）';
/** Stored names of 涉害深度法. Any other value means 直取孟仲季. */
const DEPTH_METHODS = ['涉害深度法', '深浅法'];

/**
 * Validates a request and returns it in its stored form. Throws if a value is missing or unknown.
 */
export function daliurenParams(request: DaliurenRequest): DaliurenParams {
  const { characterBirthTime, selectedGender, activeTime } = request;
  if (typeof selectedGender !== 'string') {
    throw new RangeError(`missing selectedGender: ${selectedGender}`);
  }
  if (!/^\d{0,9}$/.test(activeTime)) throw new CastingError(`活时不是数字：${activeTime}`, 'error');
  return {
    characterName: request.characterName ?? '',
    characterBirthTime: characterBirthTime
      ? validateLocalDateTime(characterBirthTime, 'characterBirthTime').toIso()
      : null,
    question: request.question ?? '',
    divineTime: validateLocalDateTime(request.divineTime, 'divineTime').toIso(),
    selectedYear: validateInteger(request.selectedYear, -MAX_YEAR, MAX_YEAR, 'selectedYear'),
    selectedGender,
    changeMethod: validateUserChoice(request.changeMethod, MONTH_GENERAL_METHODS, '换将方式'),
    nobleMethod: validateUserChoice(request.nobleMethod, NOBLE_METHODS, '贵神起法'),
    nobleType: validateUserChoice(request.nobleType, NOBLE_TYPES, '贵神类型'),
    harmMethod: validateUserChoice(request.harmMethod, HARM_METHODS, '涉害取法'),
    activeTime,
  };
}

/**
 * Reads the request of a stored chart. Missing options get their defaults; a missing year of birth
 * stays unknown.
 */
export function readDaliurenRequest(params: Readonly<Record<string, unknown>>): DaliurenRequest {
  const stored: Record<string, unknown> = {
    ...initialDaliurenOptions,
    selectedYear: 0,
    selectedGender: '',
    ...Object.fromEntries(Object.entries(params).filter(([, value]) => value != null)),
  };
  const { characterName, characterBirthTime, question, divineTime, activeTime } = stored;
  const { changeMethod, nobleMethod, nobleType, harmMethod } = stored as unknown as DaliurenOptions;
  const year = Math.trunc(Number(stored.selectedYear));
  return {
    ...(stored as unknown as DaliurenRequest),
    characterName: String(characterName ?? ''),
    characterBirthTime: characterBirthTime
      ? readMoment(characterBirthTime, 'characterBirthTime')
      : null,
    question: String(question ?? ''),
    divineTime: readMoment(divineTime, 'divineTime'),
    selectedYear: Math.abs(year) <= MAX_YEAR ? year : 0,
    selectedGender: String(stored.selectedGender),
    changeMethod: changeMethod === '交节' ? '交节' : '中气',
    nobleMethod:
      (nobleMethod as string) === MISSPELLED_NOBLE_METHOD ? NOBLE_METHODS[2] : nobleMethod,
    nobleType: NOBLE_TYPES.includes(nobleType) ? nobleType : '白天',
    harmMethod: DEPTH_METHODS.includes(harmMethod) ? '涉害深度法' : '直取孟仲季',
    activeTime: String(activeTime),
  };
}

const readMoment = (value: unknown, name: string) =>
  validateLocalDateTime(typeof value === 'string' ? LocalDateTime.tryParse(value) : value, name);
