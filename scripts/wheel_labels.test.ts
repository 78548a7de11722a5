import { expect, test } from 'vitest';
import { touchingLabels } from './wheel_labels';

test.each([0, 1, 2, 3])('labels on the wheel of 七政四余 theme %d never touch', (theme) => {
  expect([...touchingLabels(theme, 12)]).toEqual([]);
});
