import { expect, test } from 'vitest';
import { PreferenceStore } from '../../app/stores/preferences';
import { DisplaySettings } from '../frame/display_settings';
import { keepMarkColour, markColours } from './mark_colours';
import { ZIWEI_SETTINGS } from './settings';

test.each([
  ['#0a0b0c', '#0a0b0c'],
  ['#f60', '#ff6600'],
])('a mark of a colour typed as %s is drawn in %s', async (typed, drawn) => {
  const store = new PreferenceStore();
  const settings = new DisplaySettings(ZIWEI_SETTINGS, false, store);
  await store.set('ziwei_color_weak_mode', true);
  keepMarkColour(settings, 'siHuaLu', typed);
  expect(markColours(settings)['--siHuaLu']).toBe(drawn);
});
