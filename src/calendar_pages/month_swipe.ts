import { type PointerEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { capturePointer, preventScrollWhileDragging } from '../app/ui/drag';
import { prefersReducedMotion } from '../app/ui/reduced_motion';

/** Distance from which on a movement is a drag and not a tap. */
const DRAG_THRESHOLD_PX = 8;
const FLING_PX_PER_MS = 0.3;
/** Speed is measured over the last moments of a drag, and is 0 after a rest. */
const VELOCITY_WINDOW_MS = 40;
const REST_TIMEOUT_MS = 100;
const SLIDE_ANIMATION = { duration: 200, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)' };

interface Point {
  x: number;
  time: number;
}

/** A pressed pointer: its x-coordinate for an offset of 0, and its previous positions. */
interface Drag {
  originX: number;
  dragging: boolean;
  points: Point[];
}

interface MonthSwipeOptions {
  /** Number of the shown month. */
  month: number;
  /** Distance between the left edges of adjacent months. */
  distance: () => number;
  /** Shows the next or the previous month. Returns false if there is none. */
  changeMonth: (by: 1 | -1) => boolean;
}

/**
 * Lets the user swipe between months. The month changes as soon as the strip is released, before
 * the animation ends, so that swipes in quick succession all count.
 */
export function useMonthSwipe(
  strip: RefObject<HTMLElement | null>,
  { month, distance, changeMonth }: MonthSwipeOptions,
) {
  const dragRef = useRef<Drag>(undefined);
  const previous = useRef({ month, height: 0 });

  useLayoutEffect(() => {
    const element = strip.current!;
    const last = previous.current;
    const height = element.offsetHeight;
    previous.current = { month, height };
    if (month === last.month) return;
    const delta = Math.sign(month - last.month) * distance();
    slideIntoPlace(element, Math.max(-distance(), Math.min(distance(), offsetOf(element) + delta)));
    if (last.height !== height && !prefersReducedMotion()) {
      element.parentElement!.animate(
        [{ height: `${last.height}px` }, { height: `${height}px` }],
        SLIDE_ANIMATION,
      );
    }
  });

  useEffect(
    () => preventScrollWhileDragging(strip.current!, () => dragRef.current?.dragging === true),
    [strip],
  );

  const endDrag = () => {
    const drag = dragRef.current;
    dragRef.current = undefined;
    return drag?.dragging ? drag.points : undefined;
  };

  return {
    onPointerDown(event: PointerEvent) {
      if (event.button === 0 && event.isPrimary) {
        dragRef.current = { originX: event.clientX, dragging: false, points: [pointOf(event)] };
      }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      const drag = dragRef.current;
      if (!drag || !event.isPrimary) return;
      if (event.buttons === 0) return void endDrag();
      if (!drag.dragging) {
        const delta = event.clientX - drag.originX;
        if (Math.abs(delta) < DRAG_THRESHOLD_PX) return;
        drag.dragging = true;
        // a busy browser may report a long distance at once: what exceeds the threshold counts
        drag.originX += Math.sign(delta) * DRAG_THRESHOLD_PX - cancelSlide(strip.current!);
        capturePointer(event.currentTarget, event.pointerId);
      }
      drag.points.push(pointOf(event));
      strip.current!.style.transform = `translateX(${event.clientX - drag.originX}px)`;
    },
    onPointerUp(event: PointerEvent) {
      const points = endDrag();
      if (!points) return;
      const offset = offsetOf(strip.current!);
      const speed = velocityOf(points, event.timeStamp);
      let direction = 0;
      if (Math.abs(speed) > FLING_PX_PER_MS) direction = speed;
      else if (Math.abs(offset) > distance() / 5) direction = offset;
      if (!direction || !changeMonth(direction < 0 ? 1 : -1)) {
        slideIntoPlace(strip.current!, offset);
      }
    },
    onPointerCancel() {
      if (endDrag()) slideIntoPlace(strip.current!, offsetOf(strip.current!));
    },
  };
}

const pointOf = (event: PointerEvent): Point => ({ x: event.clientX, time: event.timeStamp });

function velocityOf(points: Point[], now: number) {
  const to = points.at(-1)!;
  const from = points.findLast(({ time }) => to.time - time >= VELOCITY_WINDOW_MS) ?? points[0];
  const isResting = now - to.time > REST_TIMEOUT_MS;
  if (isResting || to.time === from.time) return 0;
  return (to.x - from.x) / (to.time - from.time);
}

/** Returns the offset of the strip from its position, even during an animation. */
const offsetOf = (strip: HTMLElement) => new DOMMatrix(getComputedStyle(strip).transform).m41;

/** Stops the animation and returns the offset. */
function cancelSlide(strip: HTMLElement) {
  const offset = offsetOf(strip);
  for (const slide of strip.getAnimations()) slide.cancel();
  return offset;
}

function slideIntoPlace(strip: HTMLElement, from: number) {
  cancelSlide(strip);
  strip.style.transform = '';
  if (from && !prefersReducedMotion()) {
    strip.animate([{ transform: `translateX(${from}px)` }, { transform: 'none' }], SLIDE_ANIMATION);
  }
}
