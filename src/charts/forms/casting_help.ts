// Help texts for ways of casting that several methods share.

export const TIME_CASTING_HELP = `月份日期将自动转换为农历

上卦：（年支数+月数+日数）÷8得到的余数为上卦

下卦：（年支数+月数+日数+时支数）÷8得到的余数为下卦

动爻：（年支数+月数+日数+时支数）÷6得到的余数为动爻

年支以正月初一为界，23:00起按次日计算`;

export const numberCastingHelp = ({ hourCounts }: { hourCounts: boolean }) =>
  `一组数字个数为偶数，则平分为二，以前一半数字之和除以8取余数得上卦，以后一半数字之和除以8取余数得下卦，两和${
    hourCounts ? '与时辰数' : ''
  }相加除以6取余数为动爻数。若一组数其数字个数为奇数，划分时前部分数字比后部分少一个数字。`;
