import { useRef } from 'react';
import { scrollBehavior } from '../../app/ui/calm';

/**
 * Brings what a tap on a board tells into sight: beside the board to the top of its pane; in one column the board goes
 * to the top of the page, and the answer stands below it. What is in the upper half of the window already stays.
 */
export function useAnswerInSight() {
  const board = useRef<HTMLDivElement>(null);
  const answer = useRef<HTMLDivElement>(null);
  const show = () =>
    requestAnimationFrame(() => {
      if (!board.current || !answer.current) return;
      const [shape, text] = [board.current.getBoundingClientRect(), answer.current.getBoundingClientRect()];
      const isBeside = text.left >= shape.right;
      const seen = isBeside ? window.innerHeight / 2 : window.innerHeight * 0.7;
      if (text.top >= 0 && text.top <= seen) return;
      (isBeside ? answer : board).current?.scrollIntoView({ block: 'start', behavior: scrollBehavior() });
    });
  return { board, answer, show };
}
