/** An immutable calendar value with a canonical text. Two values are equal if their texts are. */
export abstract class CalendarValue {
  abstract get text(): string;

  toString() {
    return this.text;
  }

  equals(other: unknown) {
    return other instanceof CalendarValue && other.text === this.text;
  }
}
