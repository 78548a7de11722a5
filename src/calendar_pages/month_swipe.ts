import { type PointerEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { wantsCalm } from '../app/ui/calm';
import { keepDrag, takePointer } from '../app/ui/keep_drag';

/** A drag is one from here on; a tap stays a tap. */
const DRAG_PX = 8;
const FLING_PX_PER_MS = 0.3;
/** The speed of a finger is that of its last moments, and none when it has rested. */
const SPEED_SPAN_MS = 40;
const REST_MS = 100;
const SLIDE = { duration: 200, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)' };

interface Point {
  x: number;
  time: number;
}

/** A pressed finger or mouse: where the strip would stand at 0, and the way it took. */
interface Hold {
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
  const hold = useRef<Hold>(undefined);
  const before = useRef({ month, height: 0 });

  useLayoutEffect(() => {
    const element = strip.current!;
    const last = before.current;
    const height = element.offsetHeight;
    before.current = { month, height };
    if (month === last.month) return;
    const way = Math.sign(month - last.month) * distance();
    slideHome(element, Math.max(-distance(), Math.min(distance(), offsetOf(element) + way)));
    if (last.height !== height && !wantsCalm()) {
      element.parentElement!.animate([{ height: `${last.height}px` }, { height: `${height}px` }], SLIDE);
    }
  });

  useEffect(() => keepDrag(strip.current!, () => hold.current?.dragging === true), [strip]);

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
        if (Math.abs(way) < DRAG_PX) return;
        held.dragging = true;
        // the rest of a way that a busy browser tells of at once counts, too
        held.zero += Math.sign(way) * DRAG_PX - takeHold(strip.current!);
        takePointer(event.currentTarget, event.pointerId);
      }
      held.trail.push(pointOf(event));
      strip.current!.style.transform = `translateX(${event.clientX - held.zero}px)`;
    },
    onPointerUp(event: PointerEvent) {
      const trail = letGo();
      if (!trail) return;
      const offset = offsetOf(strip.current!);
      const speed = speedOf(trail, event.timeStamp);
      const way = Math.abs(speed) > FLING_PX_PER_MS ? speed : Math.abs(offset) > distance() / 5 ? offset : 0;
      if (!way || !step(way < 0 ? 1 : -1)) slideHome(strip.current!, offset);
    },
    onPointerCancel() {
      if (letGo()) slideHome(strip.current!, offsetOf(strip.current!));
    },
  };
}

const pointOf = (event: PointerEvent): Point => ({ x: event.clientX, time: event.timeStamp });

function speedOf(trail: Point[], now: number) {
  const to = trail.at(-1)!;
  const from = trail.findLast(({ time }) => to.time - time >= SPEED_SPAN_MS) ?? trail[0];
  return now - to.time > REST_MS || to.time === from.time ? 0 : (to.x - from.x) / (to.time - from.time);
}

/** How far the strip stands from its place, also in the middle of a slide. */
const offsetOf = (strip: HTMLElement) => new DOMMatrix(getComputedStyle(strip).transform).m41;

/** Ends a slide where it is. */
function takeHold(strip: HTMLElement) {
  const offset = offsetOf(strip);
  for (const slide of strip.getAnimations()) slide.cancel();
  return offset;
}

function slideHome(strip: HTMLElement, from: number) {
  takeHold(strip);
  strip.style.transform = '';
  if (from && !wantsCalm()) strip.animate([{ transform: `translateX(${from}px)` }, { transform: 'none' }], SLIDE);
}
