import { expect, test } from 'vitest';
import { PreferenceStore } from '../../app/stores/preferences';
import { DisplaySettings } from '../chart_page/display_settings';
import { mutagenColorStyles, saveMutagenColor } from './mutagen_colors';
import { ZIWEI_SETTINGS } from './settings';

test.each([
  ['#0a0b0c', '#0a0b0c'],
  ['#f60', '#ff6600'],
])('a mutagen whose colour was typed as %s is drawn in %s', async (typed, drawn) => {
  const store = new PreferenceStore();
  const settings = new DisplaySettings(ZIWEI_SETTINGS, false, store);
  await store.set('ziwei_color_weak_mode', true);
  saveMutagenColor(settings, 'siHuaLu', typed);
  expect(mutagenColorStyles(settings)['--siHuaLu']).toBe(drawn);
});
