import { computed, createAtom } from 'mobx';
import { SolarDate } from '../calendar_core/core/civil';
import { LocalDateTime } from '../calendar_core/core/local_date_time';

/** Tells whoever reads the time that another second or minute has begun. Without readers nothing ticks. */
function ticking(span: number) {
  let timer: ReturnType<typeof setTimeout>;
  const wait = () => {
    timer = setTimeout(
      () => {
        wait();
        atom.reportChanged();
      },
      span - (Date.now() % span),
    );
  };
  const atom = createAtom('clock', wait, () => clearTimeout(timer));
  return atom;
}

const second = ticking(1000);
const minute = ticking(60_000);

/** What the clock of this device shows; a view that reads it is drawn anew every second. */
export function timeNow(): LocalDateTime {
  second.reportObserved();
  return LocalDateTime.nowOnDevice();
}

/** The same to the minute: a view that reads it is drawn anew once a minute only. */
export function minuteNow(): LocalDateTime {
  minute.reportObserved();
  return LocalDateTime.nowOnDevice();
}

/** The minute on a clock in China, by which people tell each other times. */
export function minuteInChina(): LocalDateTime {
  minute.reportObserved();
  return LocalDateTime.now();
}

const dayNumber = computed(() => minuteNow().date.dayNumber);

/** The day on this device: a view that reads it is drawn anew at midnight. */
export const today = () => SolarDate.ofDayNumber(dayNumber.get());
