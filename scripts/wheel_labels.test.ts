import { expect, test } from 'vitest';
import { overlappingLabels, THEMES } from './wheel_labels';

test.each(THEMES)('labels on the wheel of %s never overlap', (theme) => {
  expect([...overlappingLabels(theme, 12)]).toEqual([]);
});
