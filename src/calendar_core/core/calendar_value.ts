/** A value of the calendar: immutable, with one text form. Two values are equal when their texts are. */
export abstract class CalendarValue {
  abstract get text(): string;

  toString() {
    return this.text;
  }

  equals(other: unknown) {
    return other instanceof CalendarValue && other.text === this.text;
  }
}
