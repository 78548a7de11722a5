/** A traditional phase of the moon by the lunar day, not its state at a moment. */
export interface MoonPhase {
  name: string;
  /** The first lunar day of the phase. */
  fromDay: number;
  /** How far the moon is ahead of the sun. */
  angle: string;
  description: string;
}

export const moonPhases: readonly MoonPhase[] = [
  { name: '朔', fromDay: 1, angle: '0°', description: '月亮完全不可见，象征新的开始。' },
  { name: '既朔', fromDay: 2, angle: '0°~90°', description: '月亮依旧隐没，预示着新周期的萌动。' },
  {
    name: '蛾眉新',
    fromDay: 3,
    angle: '0°~90°',
    description: '细如蛾眉的新月初现微光，暗示着希望的曙光。',
  },
  {
    name: '蛾眉',
    fromDay: 5,
    angle: '0°~90°',
    description: '月亮呈现出细长的弯月形状，温柔而富有诗意。',
  },
  {
    name: '夕',
    fromDay: 6,
    angle: '0°~90°',
    description: '月亮如同黄昏的余晖，渐渐浮现出淡淡的光芒。',
  },
  { name: '上弦', fromDay: 7, angle: '90°', description: '月亮呈现出完美的半圆，象征平衡与成熟。' },
  {
    name: '九夜',
    fromDay: 9,
    angle: '0°~180°',
    description: '月亮在夜空中显露微妙变化，寓意着轮回与变幻。',
  },
  {
    name: '宵',
    fromDay: 10,
    angle: '90°~180°',
    description: '月亮在深夜中显得柔和而神秘，给人以无限遐想。',
  },
  {
    name: '渐盈凸',
    fromDay: 13,
    angle: '90°~180°',
    description: '月亮逐步增盈，边缘凸出，象征充实与生长。',
  },
  {
    name: '小望',
    fromDay: 14,
    angle: '90°~180°',
    description: '月亮接近圆满但尚未完全，寓意着未尽的完美与期待。',
  },
  {
    name: '望',
    fromDay: 15,
    angle: '180°',
    description: '月亮完全圆满，光辉灿烂，象征团圆与丰收。',
  },
  {
    name: '既望',
    fromDay: 16,
    angle: '180°~270°',
    description: '满月之后，月亮开始缓缓消退，预示着新循环的开始。',
  },
  {
    name: '立待',
    fromDay: 17,
    angle: '180°~270°',
    description: '月亮从圆满逐渐转为亏缺，象征着转变与等待。',
  },
  {
    name: '居待',
    fromDay: 18,
    angle: '180°~270°',
    description: '月亮逐步隐退，光影交替，寓意着沉静与思索。',
  },
  {
    name: '寝待',
    fromDay: 19,
    angle: '180°~270°',
    description: '月亮入夜后才升起，仍然明亮，如同沉睡中的梦境，充满神秘感。',
  },
  {
    name: '更待',
    fromDay: 20,
    angle: '180°~270°',
    description: '月亮继续消退，预示着旧周期的结束和新生的前奏。',
  },
  {
    name: '渐亏凸',
    fromDay: 21,
    angle: '180°~270°',
    description: '月亮逐渐亏损，边缘开始凹陷，象征着内敛与收敛。',
  },
  {
    name: '下弦',
    fromDay: 22,
    angle: '270°',
    description: '月亮呈现出另一半的圆弧，光明与阴影共存，寓意释放与平衡。',
  },
  {
    name: '有明',
    fromDay: 24,
    angle: '270°~360°',
    description: '月亮虽退去大部分光芒，但依然保持一丝明亮，象征希望未灭。',
  },
  {
    name: '蛾眉残',
    fromDay: 26,
    angle: '270°~360°',
    description: '残留的月光如同稀薄的蛾眉，显得孤寂而动人。',
  },
  {
    name: '残',
    fromDay: 28,
    angle: '270°~360°',
    description: '月亮只剩下微弱的弯弧，暗示着周期的终结与新生的开始。',
  },
  {
    name: '晓',
    fromDay: 29,
    angle: '270°~360°',
    description: '晨曦微露时的月亮，给人以新生与希望的启示。',
  },
  {
    name: '晦',
    fromDay: 30,
    angle: '270°~360°',
    description: '月亮几乎全隐于夜幕之中，象征终结与沉寂。',
  },
];
