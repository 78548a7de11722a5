import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { validateLocalDateTime, validateUserChoice } from '../../casting/validation';

/** In the order of the pillars that determine their charts. */
export const SCHOOLS = ['年家奇门', '月家奇门', '日家奇门', '时家奇门'] as const;
/** 阴盘 derives the 局 from the lunar date and the hour. */
export const PAN_METHODS = ['传统', '阴盘'] as const;
/** Whether the plates turn like a wheel (转盘) or fly through the nine palaces (飞盘). */
export const PAN_TYPES = ['转盘', '飞盘'] as const;
const DEFINITION_METHODS = ['默认', '拆补法', '置闰法', '茅山法', '自选局数'] as const;
export const JI_GONG_METHODS = ['寄坤宫法', '阳艮阴坤'] as const;
export const FEI_GONG_METHODS = ['阳顺阴逆', '阴阳皆顺'] as const;
export const AN_GAN_METHODS = ['值使门起', '门地盘起'] as const;
/** "阳遁一局" to "阴遁九局" */
export const JU_CHOICES = ['阳遁', '阴遁'].flatMap((dun) =>
  [...'一二三四五六七八九'].map((word) => `${dun}${word}局`),
);

type School = (typeof SCHOOLS)[number];
type PanMethod = (typeof PAN_METHODS)[number];
type DefinitionMethod = (typeof DEFINITION_METHODS)[number];

/** Options of a chart. Their texts are shown, stored and compared as they are. */
export interface QimenOptions {
  /** Determines the pillar on which the chart is based: that of the year, month, day or hour. */
  school: School;
  panMethod: PanMethod;
  /** 转盘 turns the outer palaces like a wheel, 飞盘 flies through all nine. */
  panType: (typeof PAN_TYPES)[number];
  /** How the 局, the pattern of the plates, is determined. */
  definitionMethod: DefinitionMethod;
  /** Only used with 自选局数. The input page preserves it while another method is selected. */
  selectedJuShu: string | null;
  /** The palace in which the center lodges, which has no place on the wheel. For 转盘 only. */
  jiGongMethod: (typeof JI_GONG_METHODS)[number];
  /**
   * How hidden stems are laid; null in old records, whose charts have none. 值符宫起 is an old name
   * of 门地盘起.
   */
  anGanMethod: (typeof AN_GAN_METHODS)[number] | '值符宫起' | null;
  /** Direction in which stars, doors and spirits fly. For 飞盘 only. */
  feiGongMethod: (typeof FEI_GONG_METHODS)[number];
  qiGuaMethod: string;
}

export interface QimenRequest extends QimenOptions {
  divineTime: LocalDateTime;
  guestInfo?: string | null;
  questionData?: string | null;
}

export const initialQimenOptions: QimenOptions = {
  school: '时家奇门',
  panMethod: '传统',
  panType: '转盘',
  definitionMethod: '拆补法',
  selectedJuShu: JU_CHOICES[0],
  jiGongMethod: '寄坤宫法',
  anGanMethod: '值使门起',
  feiGongMethod: '阳顺阴逆',
  qiGuaMethod: '时间起卦',
};

export function definitionMethodChoices({
  panMethod,
  school,
}: QimenOptions): readonly DefinitionMethod[] {
  const hasOwnRule = panMethod === '阴盘' || school === '年家奇门' || school === '月家奇门';
  return hasOwnRule ? ['默认', '自选局数'] : ['拆补法', '置闰法', '茅山法', '自选局数'];
}

/** Replaces a method that no longer applies to the school or plate with the first one that does. */
export function withValidDefinitionMethod(options: QimenOptions): QimenOptions {
  const choices = definitionMethodChoices(options);
  return choices.includes(options.definitionMethod)
    ? options
    : { ...options, definitionMethod: choices[0] };
}

/** Describes the casting options for the chart's header and card. Old records may lack some. */
export function qimenMethodTexts(
  options: { readonly [Key in keyof QimenOptions]?: string | null },
): string[] {
  const { school, panMethod, panType, definitionMethod, selectedJuShu, anGanMethod } = options;
  return [
    school,
    panMethod,
    panType,
    (definitionMethod === '自选局数' && selectedJuShu) || definitionMethod,
    panType === '飞盘' ? options.feiGongMethod : options.jiGongMethod,
    anGanMethod,
  ].filter((text) => text != null);
}

const KNOWN_AN_GAN_METHODS: readonly QimenOptions['anGanMethod'][] = [
  ...AN_GAN_METHODS,
  '值符宫起',
  null,
];

/**
 * Validates a request and returns the params that `readQimenOptions` reads. Throws on missing or
 * unknown values.
 */
export function qimenParams(request: QimenRequest) {
  const isChosen = request.definitionMethod === '自选局数';
  return {
    divineTime: validateLocalDateTime(request.divineTime, 'divineTime').toIso(),
    qiGuaMethod: request.qiGuaMethod ?? '',
    school: validateUserChoice(request.school, SCHOOLS, '时间范围'),
    panMethod: validateUserChoice(request.panMethod, PAN_METHODS, '排盘方式'),
    panType: validateUserChoice(request.panType, PAN_TYPES, '排盘类型'),
    definitionMethod: validateUserChoice(request.definitionMethod, DEFINITION_METHODS, '定局方法'),
    selectedJuShu: isChosen ? validateUserChoice(request.selectedJuShu, JU_CHOICES, '局数') : null,
    jiGongMethod: validateUserChoice(request.jiGongMethod, JI_GONG_METHODS, '寄宫方法'),
    anGanMethod: validateUserChoice(request.anGanMethod ?? null, KNOWN_AN_GAN_METHODS, '暗干起法'),
    feiGongMethod: validateUserChoice(request.feiGongMethod, FEI_GONG_METHODS, '飞宫方式'),
  };
}

/**
 * Reads the options of a stored chart. Missing ones get their defaults, except that there are no
 * hidden stems.
 */
export function readQimenOptions(params: Readonly<Record<string, unknown>>): QimenOptions {
  const defaults = {
    ...initialQimenOptions,
    selectedJuShu: null,
    anGanMethod: null,
    qiGuaMethod: '',
  };
  const entries = Object.entries(defaults).map(([key, value]) => [
    key,
    String(params[key] ?? '') || value,
  ]);
  const options: QimenOptions = Object.fromEntries(entries);
  const lacksJu = options.definitionMethod === '自选局数' && !options.selectedJuShu;
  return lacksJu ? { ...options, definitionMethod: definitionMethodChoices(options)[0] } : options;
}
