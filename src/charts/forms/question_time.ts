import { LocalDateTime } from '../../calendar_core/core/local_date_time';

/** In seconds. Whoever comes back later has somebody else before them. */
const LONGEST_PAUSE = 3600;

/**
 * The time for which a question is charted: that in which its first word was typed, or its first coin thrown. Until then
 * it is now. Once there is a chart of it, the next change of the question, or another person, begins the next one. A time
 * that the user has chosen stays for all questions of one person.
 */
export interface QuestionTime {
  readonly time: LocalDateTime;
  /** The user has set it. */
  readonly isChosen: boolean;
  /** There is a chart for it, or the form was left since: whoever comes next gets another. */
  readonly isUsed: boolean;
}

export const presentTime = (): QuestionTime => ({ time: LocalDateTime.now(), isChosen: false, isUsed: false });

/** What the time is for somebody who does something in the form now, after it was last used then. */
export function renewedTime(asked: QuestionTime, isFilled: boolean, lastUsed: LocalDateTime): QuestionTime {
  const { time, isChosen, isUsed } = asked;
  if (isChosen && !isUsed) return asked;
  const now = presentTime();
  const isUnasked = !isChosen && !isFilled && now.time.minuteText !== time.minuteText;
  const pause = Math.abs(now.time.secondsSince(isUsed ? lastUsed : time)); // a wrong clock may have been ahead
  return isUnasked || pause > LONGEST_PAUSE ? { ...now, isUsed } : asked;
}
