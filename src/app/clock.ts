import { computed, createAtom } from 'mobx';
import { SolarDate } from '../calendar_core/core/civil';
import { LocalDateTime } from '../calendar_core/core/local_date_time';

let ticking: ReturnType<typeof setInterval>;
const second = createAtom(
  'second',
  () => (ticking = setInterval(() => second.reportChanged(), 1000)),
  () => clearInterval(ticking),
);

/** What the clock of this device shows; a view that reads it goes with it, also after the device has slept. */
export function timeNow(): LocalDateTime {
  second.reportObserved();
  return LocalDateTime.nowOnDevice();
}

const minute = computed(timeNow, { equals: (before, after) => before.minuteText === after.minuteText });

/** The same to the minute: a view that reads it is drawn anew once a minute only. */
export const minuteNow = () => minute.get();

/** The same for a clock in China, by which people tell each other times. */
export function timeInChina(): LocalDateTime {
  second.reportObserved();
  return LocalDateTime.now();
}

const dayNumber = computed(() => timeNow().date.dayNumber);

/** The same for the day alone: a view that reads it is drawn anew at midnight. */
export const today = () => SolarDate.ofDayNumber(dayNumber.get());
