import { expect, test } from 'vitest';
import { BRANCHES } from '../../calendar_core/core/cycle';
import { LiurenBoardState } from './liuren_board_state';

test('puts the general over the hour and turns the dipper the short way', () => {
  const state = new LiurenBoardState();
  const set = (general: string, hour: string) => {
    state.setGeneral([...BRANCHES].indexOf(general as never));
    state.setHour([...BRANCHES].indexOf(hour as never));
    return `${BRANCHES[state.top]} ${state.dipperAngle.toFixed(1)}`;
  };
  expect(['子子', '亥子', '子亥', '亥午'].map(([general, hour]) => set(general, hour))).toEqual([
    '午 0.2',
    '巳 0.7',
    '未 -0.3',
    '亥 -2.4',
  ]);
  state.setHour(5);
  expect([state.top, state.turn, state.dipperAngle.toFixed(2)]).toEqual([
    0,
    12,
    (3.3 - 2 * Math.PI).toFixed(2),
  ]);
});
