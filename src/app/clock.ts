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

/** The same for a clock in China, by which people tell each other times. */
function timeInChina(): LocalDateTime {
  second.reportObserved();
  return LocalDateTime.now();
}

const byMinute = { equals: (a: LocalDateTime, b: LocalDateTime) => a.minuteText === b.minuteText };
const minute = computed(timeNow, byMinute);
const minuteOfChina = computed(timeInChina, byMinute);

/** Both to the minute: a view that reads them is drawn anew once a minute only. */
export const minuteNow = () => minute.get();
export const minuteInChina = () => minuteOfChina.get();

const dayNumber = computed(() => timeNow().date.dayNumber);

/** The day on this device: a view that reads it is drawn anew at midnight. */
export const today = () => SolarDate.ofDayNumber(dayNumber.get());
