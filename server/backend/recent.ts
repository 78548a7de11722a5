/** Counts what happened lately, by key. Each event is forgotten after `span` milliseconds. */
export class Recent {
  private readonly times = new Map<string, number[]>();
  private sweepAt = 0;

  constructor(
    private readonly span: number,
    private readonly now = Date.now,
  ) {}

  count(key: string): number {
    return this.of(key).length;
  }

  /** How long ago the last one was. */
  sinceLast(key: string): number {
    return this.now() - (this.of(key).at(-1) ?? Number.NEGATIVE_INFINITY);
  }

  add(key: string) {
    this.sweep();
    this.times.set(key, [...this.of(key), this.now()]);
  }

  takeBack(key: string) {
    this.times.set(key, this.of(key).slice(0, -1));
  }

  forget(key: string) {
    this.times.delete(key);
  }

  private of(key: string): number[] {
    const start = this.now() - this.span;
    return (this.times.get(key) ?? []).filter((time) => time > start);
  }

  private sweep() {
    if (this.now() < this.sweepAt) return;
    this.sweepAt = this.now() + this.span;
    for (const key of this.times.keys()) if (!this.count(key)) this.times.delete(key);
  }
}
