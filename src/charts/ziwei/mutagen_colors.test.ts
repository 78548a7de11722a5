import { expect, test } from 'vitest';
import { PreferenceStore } from '../../app/stores/preferences';
import { DisplaySettings } from '../chart_page/display_settings';
import { mutagenColorStyles, saveMutagenColor } from './mutagen_colors';
import { ZIWEI_SETTINGS } from './settings';

test.each([
  ['#0a0b0c', '#0a0b0c'],
  ['#f60', '#ff6600'],
])('renders a mutagen with the custom color %s in %s', async (input, rendered) => {
  const store = new PreferenceStore();
  const settings = new DisplaySettings(ZIWEI_SETTINGS, false, store);
  await store.set('ziwei_color_weak_mode', true);
  saveMutagenColor(settings, 'siHuaLu', input);
  expect(mutagenColorStyles(settings)['--siHuaLu']).toBe(rendered);
});
