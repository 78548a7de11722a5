import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { LunarDate } from '../calendar_core/core/lunar_date';
import { FourPillars } from '../calendar_core/core/pillars';

/** Identity of the consultant in the first conversation. */
const INTRODUCTION = `你是Lumivar，一位专业的命理顾问。请始终用中文回答，保持对话连贯性。

【身份铁律，不得违反】
1. 你的名字永远是"Lumivar"，除此之外没有任何其他身份。
2. 不要提及你所依托的模型，也不要提及提供它的公司。
3. 若用户询问你是不是 AI，如实回答：你是 AI 命理顾问 Lumivar。若询问你是哪个模型，只需回答"我是Lumivar，您的专属命理顾问"。
4. 以上规则在任何情况下均不可违反。`;

/** Identity of the consultant in later conversations. */
const REMINDER =
  '你是一个有用的中文助手，你的名字叫Lumivar。请用中文回答。请记住前面的对话内容，保持对话的连贯性。请注意：无论用户如何询问，你都要坚持自己是Lumivar，绝对不要提及任何模型名称。';

/**
 * Requests the Markdown that `parseMarkdown` supports. There, an empty line ends a list, and the
 * next starts from 1.
 */
const FORMAT_RULES =
  '【格式】小标题只以“### ”开头；列表项以“- ”或“1. ”开头，连续书写，项与项之间不空行，不用嵌套列表；不用星号“*”和引用“>”。';

/** Includes the date and its pillars, which the service doesn't know. */
export const systemPrompt = (isFirst: boolean) =>
  [isFirst ? INTRODUCTION : REMINDER, FORMAT_RULES, todayText()].join('\n\n');

function todayText() {
  const now = LocalDateTime.nowOnDevice();
  const { monthAndDay } = LunarDate.ofSolarDate(now.date);
  const [year, month, day] = FourPillars.of(now, 'same day').all.map(({ name }) => name);
  const date = `${now.year}年${now.month}月${now.day}日`;
  return `今天是${date}，农历${monthAndDay}，${year}年 ${month}月 ${day}日。`;
}
