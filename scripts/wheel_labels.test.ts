import { expect, test } from 'vitest';
import { THEMES, touchingLabels } from './wheel_labels';

test.each(THEMES)('labels on the wheel of %s never touch', (theme) => {
  expect([...touchingLabels(theme, 12)]).toEqual([]);
});
