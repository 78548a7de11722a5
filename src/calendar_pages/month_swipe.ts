import { type PointerEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { capturePointer, preventScrollWhileDragging } from '../app/ui/drag';
import { prefersReducedMotion } from '../app/ui/reduced_motion';

/** A drag is one from here on; a tap stays a tap. */
const DRAG_THRESHOLD_PX = 8;
const FLING_PX_PER_MS = 0.3;
/** The speed of a finger is that of its last moments, and none when it has rested. */
const VELOCITY_WINDOW_MS = 40;
const REST_TIMEOUT_MS = 100;
const SLIDE_ANIMATION = { duration: 200, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)' };

interface Point {
  x: number;
  time: number;
}

/** A pressed finger or mouse: where the strip would stand at 0, and the way it took. */
interface Drag {
  zero: number;
  dragging: boolean;
  trail: Point[];
}

interface MonthSwipe {
  /** The number of the shown month. */
  month: number;
  /** From the left edge of one month to that of the next. */
  distance: () => number;
  /** Shows the next month or the one before; false where there is none. */
  step: (by: 1 | -1) => boolean;
}

/**
 * Lets a finger or mouse draw the months sideways. The month changes as soon as the strip is let go; only the picture
 * takes its time, so that swipes which follow quickly all count.
 */
export function useMonthSwipe(strip: RefObject<HTMLElement | null>, { month, distance, step }: MonthSwipe) {
  const hold = useRef<Drag>(undefined);
  const before = useRef({ month, height: 0 });

  useLayoutEffect(() => {
    const element = strip.current!;
    const last = before.current;
    const height = element.offsetHeight;
    before.current = { month, height };
    if (month === last.month) return;
    const way = Math.sign(month - last.month) * distance();
    slideIntoPlace(element, Math.max(-distance(), Math.min(distance(), offsetOf(element) + way)));
    if (last.height !== height && !prefersReducedMotion()) {
      element.parentElement!.animate([{ height: `${last.height}px` }, { height: `${height}px` }], SLIDE_ANIMATION);
    }
  });

  useEffect(() => preventScrollWhileDragging(strip.current!, () => hold.current?.dragging === true), [strip]);

  const letGo = () => {
    const held = hold.current;
    hold.current = undefined;
    return held?.dragging ? held.trail : undefined;
  };

  return {
    onPointerDown(event: PointerEvent) {
      if (event.button === 0 && event.isPrimary) {
        hold.current = { zero: event.clientX, dragging: false, trail: [pointOf(event)] };
      }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      const held = hold.current;
      if (!held || !event.isPrimary) return;
      if (event.buttons === 0) return void letGo();
      if (!held.dragging) {
        const way = event.clientX - held.zero;
        if (Math.abs(way) < DRAG_THRESHOLD_PX) return;
        held.dragging = true;
        // the rest of a way that a busy browser tells of at once counts, too
        held.zero += Math.sign(way) * DRAG_THRESHOLD_PX - cancelSlide(strip.current!);
        capturePointer(event.currentTarget, event.pointerId);
      }
      held.trail.push(pointOf(event));
      strip.current!.style.transform = `translateX(${event.clientX - held.zero}px)`;
    },
    onPointerUp(event: PointerEvent) {
      const trail = letGo();
      if (!trail) return;
      const offset = offsetOf(strip.current!);
      const speed = velocityOf(trail, event.timeStamp);
      const way = Math.abs(speed) > FLING_PX_PER_MS ? speed : Math.abs(offset) > distance() / 5 ? offset : 0;
      if (!way || !step(way < 0 ? 1 : -1)) slideIntoPlace(strip.current!, offset);
    },
    onPointerCancel() {
      if (letGo()) slideIntoPlace(strip.current!, offsetOf(strip.current!));
    },
  };
}

const pointOf = (event: PointerEvent): Point => ({ x: event.clientX, time: event.timeStamp });

function velocityOf(trail: Point[], now: number) {
  const to = trail.at(-1)!;
  const from = trail.findLast(({ time }) => to.time - time >= VELOCITY_WINDOW_MS) ?? trail[0];
  return now - to.time > REST_TIMEOUT_MS || to.time === from.time ? 0 : (to.x - from.x) / (to.time - from.time);
}

/** How far the strip stands from its place, also in the middle of a slide. */
const offsetOf = (strip: HTMLElement) => new DOMMatrix(getComputedStyle(strip).transform).m41;

/** Ends a slide where it is. */
function cancelSlide(strip: HTMLElement) {
  const offset = offsetOf(strip);
  for (const slide of strip.getAnimations()) slide.cancel();
  return offset;
}

function slideIntoPlace(strip: HTMLElement, from: number) {
  cancelSlide(strip);
  strip.style.transform = '';
  if (from && !prefersReducedMotion())
    strip.animate([{ transform: `translateX(${from}px)` }, { transform: 'none' }], SLIDE_ANIMATION);
}
