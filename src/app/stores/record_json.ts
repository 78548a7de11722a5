import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { JsonObject } from '../json';

/**
 * The one text form of records, for storing, comparing, exporting and for ids. Coordinates keep a fraction when they
 * are whole (30.0): the ids of charts that were saved before depend on it.
 */
export function stringifyRecord(value: unknown, indent?: number): string {
  return JSON.stringify(value, null, indent).replace(/("(?:latitude|longitude)": ?-?\d+)(?=[,}\n])/g, '$1.0');
}

/** A time as a record stores it; beside a time by the sun stands what the clock showed. */
export const timeFields = <Key extends string>(key: Key, time: LocalDateTime) => ({
  ...({ [key]: time.toIso() } as Record<Key, string>),
  ...(time.isBySun && { [clockKey(key)]: time.byClock.toIso() }),
});

const clockKey = (key: string) => `${key}Clock`;

/** Reads the fields of a stored record; a value of another kind makes the record unreadable. */
export class FieldReader {
  constructor(private readonly json: JsonObject) {}

  text(key: string): string {
    const value = this.json[key];
    if (typeof value !== 'string') throw new TypeError(`${key} is no text`);
    return value;
  }

  optionalText(key: string): string | undefined {
    return this.json[key] == null ? undefined : this.text(key);
  }

  optionalNumber(key: string): number | undefined {
    const value = this.json[key];
    if (value == null) return undefined;
    if (typeof value !== 'number') throw new TypeError(`${key} is no number`);
    return value;
  }

  time(key: string): LocalDateTime {
    const time = LocalDateTime.parse(this.text(key));
    const clock = this.optionalText(clockKey(key));
    return clock ? time.bySunAt(LocalDateTime.parse(clock)) : time;
  }

  optionalTime(key: string): LocalDateTime | undefined {
    return this.json[key] == null ? undefined : this.time(key);
  }
}
