import type { RefObject } from 'react';
import { Lifetime } from '../../../app/lifetime';
import { type Zoomable, ZoomTransform } from '../../components/pan_zoom';
import { paintWheel } from './paint';
import type { Pen } from './pen';

/**
 * Paints a wheel on two canvases. One shows all of it at zoom 1; while it is zoomed, a second one
 * shows the visible part sharply. Gestures only move both; newly visible parts are painted when the
 * gesture ends.
 */
export class WheelRenderer implements Zoomable {
  readonly life = new Lifetime();
  /** Has the size of the wheel at zoom 1. */
  readonly frame: RefObject<HTMLElement | null> = { current: null };
  readonly baseCanvas: RefObject<HTMLCanvasElement | null> = { current: null };
  readonly detailCanvas: RefObject<HTMLCanvasElement | null> = { current: null };
  /** What is shown. */
  pen?: Pen;
  transform = new ZoomTransform();
  private paintedSide = 0;

  start() {
    const observer = new ResizeObserver(() => this.side !== this.paintedSide && this.paint());
    observer.observe(this.frame.current!);
    this.life.onEnd(() => observer.disconnect());
    this.life.listen(document.fonts, 'loadingdone', () => this.paint());
  }

  show(pen: Pen) {
    this.pen = pen;
    this.paint();
  }

  onZoomEnd() {
    this.paintDetail();
  }

  private get side() {
    return this.frame.current!.clientWidth;
  }

  private paint() {
    this.paintedSide = this.side;
    this.paintOn(this.baseCanvas.current!, new ZoomTransform());
    this.paintDetail();
  }

  private paintDetail() {
    const { transform } = this;
    const part = this.detailCanvas.current!;
    part.hidden = !transform.isZoomed;
    if (!transform.isZoomed) return;
    const percent = (share: number) => `${(100 * share) / transform.scale}%`;
    Object.assign(part.style, {
      left: percent(-transform.x),
      top: percent(-transform.y),
      width: percent(1),
      height: percent(1),
    });
    this.paintOn(part, transform);
  }

  private paintOn(canvas: HTMLCanvasElement, { scale, x, y }: ZoomTransform) {
    const { side } = this;
    if (!this.pen || !side) return;
    const density = devicePixelRatio;
    const pixels = Math.round(side * density);
    if (canvas.width !== pixels) {
      canvas.width = pixels;
      canvas.height = pixels;
    }
    const font = getComputedStyle(canvas).fontFamily;
    const view = { side, zoom: scale, left: -x * side, top: -y * side, density, font };
    paintWheel(canvas.getContext('2d')!, this.pen, view);
  }
}
