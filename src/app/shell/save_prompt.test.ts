import { expect, test, vi } from 'vitest';
import { pages } from './pages';
import { confirmLeaveForm, type SavePromptResult } from './save_prompt';

test.each([
  ['stays open if the user closes the question', undefined, true, [], false],
  ['closes without saving if the user discards the changes', 'leave', true, ['discard'], true],
  ['saves the changes and closes', 'save', true, ['save'], true],
  ['stays open if the changes could not be saved', 'save', false, ['save'], false],
])('a changed form %s', async (_, choice, saves, calls, closes) => {
  const called: string[] = [];
  const answer = confirmLeaveForm({
    changed: true,
    save: async () => called.push('save') > 0 && saves,
    discard: () => called.push('discard'),
  });
  await vi.waitFor(() => expect(pages.openOverlays).toHaveLength(1));
  pages.close(pages.top!.id, choice as SavePromptResult);
  expect([await answer, called]).toEqual([closes, calls]);
});
