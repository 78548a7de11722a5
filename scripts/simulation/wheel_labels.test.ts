/*
 * Samples 12 pseudo-random charts per theme; a failure shows the offending labels.
 */
import { expect, test } from 'vitest';
import { THEMES, unreadableLabels } from './wheel_labels';

test.each(THEMES)('labels on the wheel of %s never overlap, and none is cut off', (theme) => {
  expect([...unreadableLabels(theme, 12)]).toEqual([]);
});
