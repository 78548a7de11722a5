/*
 * Checks which settings count as rules and how far a change to one travels between a chart and the
 * device. Both tests use a fresh in-memory device store and take the rules from the real settings
 * sections, so moving a setting into or out of a rule section changes the outcome.
 */
import { expect, test } from 'vitest';
import { PreferenceStore } from '../../app/stores/preferences';
import { BAZI_SETTINGS } from '../bazi/settings';
import { ZIWEI_SETTINGS } from '../ziwei/settings';
import { createChartSettings, currentRules } from './chart_rules';
import { DisplaySettings, type SettingsStore } from './display_settings';

test("changing the device's rules doesn't affect a saved chart, nor does another user's chart affect the device", () => {
  const method = { settings: BAZI_SETTINGS };
  const device = new PreferenceStore();
  const settingsOf = (store: SettingsStore) => new DisplaySettings(BAZI_SETTINGS, true, store);
  const own = settingsOf(device);
  own.set('bazi_zishi_mode', 'early');
  const rules = JSON.parse(JSON.stringify(currentRules(method, device)));
  // Must be created while the device still has 'early': with equal rules the chart gets a copy
  // that also writes through to the device. Created after the switch to 'late', it would be
  // isolated, and its later change wouldn't reach the device.
  const saved = settingsOf(createChartSettings(rules, method, false, device));
  const post = settingsOf(createChartSettings(rules, method, true, device));
  const dayRules = () => [saved, post, own].map((settings) => settings.choice('bazi_zishi_mode'));
  own.set('bazi_zishi_mode', 'late');
  expect(dayRules()).toEqual(['early', 'early', 'late']);
  post.set('bazi_zishi_mode', 'late');
  // Ends on 'early' while the device has 'late', so a write leaking through would show in the
  // third value.
  post.set('bazi_zishi_mode', 'early');
  expect(dayRules()).toEqual(['early', 'early', 'late']);
  // A rule changed in the user's own chart applies to later ones, too.
  saved.set('bazi_zishi_mode', 'early');
  expect(dayRules()).toEqual(['early', 'early', 'early']);
  post.set('bazi_reverse_liuyun', true); // display settings are those of the device
  expect(own.isOn('bazi_reverse_liuyun')).toBe(true);
});

test.each([
  ['四柱八字', BAZI_SETTINGS, ['bazi_zishi_mode']],
  [
    '紫微斗数',
    ZIWEI_SETTINGS,
    [
      'ziwei_late_zishi_mode',
      'ziwei_leap_boundary_enabled',
      'ziwei_leap_month_mode',
      'ziwei_use_solar_terms',
    ],
  ],
])(
  'a saved chart of %s keeps the settings that change its result, and no others',
  (_, settings, rules) => {
    const device = new PreferenceStore();
    // A value unlike the defaults makes each rule count as changed.
    for (const { key } of settings.flatMap(({ rows }) => rows)) void device.set(key, 'other');
    expect(Object.keys(currentRules({ settings }, device))).toEqual(rules);
  },
);
