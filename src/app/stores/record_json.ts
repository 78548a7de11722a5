import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { JsonObject } from '../json';

/**
 * Serializes a record, always in the same form: for storing, comparing, exporting and for IDs.
 * Whole coordinates keep a fraction (30.0), since the IDs of previously saved charts depend on it.
 */
export function serializeRecord(value: unknown, indent?: number): string {
  return JSON.stringify(value, null, indent).replace(
    /("(?:latitude|longitude)": ?-?\d+)(?=[,}\n])/g,
    '$1.0',
  );
}

/**
 * Returns the fields of a time in a record. A time by the sun is stored along with the clock time.
 */
export const timeFields = <Key extends string>(key: Key, time: LocalDateTime) => ({
  ...({ [key]: time.toIso() } as Record<Key, string>),
  ...(time.isSolarTime && { [clockKey(key)]: time.clockTime.toIso() }),
});

const clockKey = (key: string) => `${key}Clock`;

/** Reads the fields of a stored record. A value of the wrong type makes the record unreadable. */
export class FieldReader {
  constructor(private readonly json: JsonObject) {}

  text(key: string): string {
    const value = this.json[key];
    if (typeof value !== 'string') throw new TypeError(`${key} is not a string`);
    return value;
  }

  optionalText(key: string): string | undefined {
    return this.json[key] == null ? undefined : this.text(key);
  }

  optionalNumber(key: string): number | undefined {
    const value = this.json[key];
    if (value == null) return undefined;
    if (typeof value !== 'number') throw new TypeError(`${key} is not a number`);
    return value;
  }

  time(key: string): LocalDateTime {
    const time = LocalDateTime.parse(this.text(key));
    const clock = this.optionalText(clockKey(key));
    return clock ? time.asSolarTimeAt(LocalDateTime.parse(clock)) : time;
  }

  optionalTime(key: string): LocalDateTime | undefined {
    return this.json[key] == null ? undefined : this.time(key);
  }
}
