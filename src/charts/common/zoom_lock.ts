const ZOOMED_FROM = 1.01;

/** Keeps the tabs still while the user moves a chart. Reports to `setChartSwipeLock` of the shell around it. */
export class ChartZoomLock {
  private zoomed = false;
  private touching = false;
  private reported = false;

  constructor(
    private readonly report: (locked: boolean) => void,
    /** Whether a chart at its usual size also keeps the finger to itself. */
    private readonly always = false,
  ) {}

  onZoomChanged(scale: number) {
    const zoomed = scale > ZOOMED_FROM;
    if (zoomed === this.zoomed) return;
    this.zoomed = zoomed;
    if (!zoomed) this.touching = false;
    this.update();
  }

  setTouching(touching: boolean) {
    this.touching = touching;
    this.update();
  }

  private update() {
    const locked = this.touching && (this.always || this.zoomed);
    if (locked === this.reported) return;
    this.reported = locked;
    this.report(locked);
  }
}
