import { expect, test, vi } from 'vitest';
import { pages } from './pages';
import { runUpdateCheck } from './update';

test('a required update stays on the screen when another user signs in', async () => {
  const update = {
    version: '9.1.0',
    release_date: '2027-01-01',
    download_url: '',
    force_update: true,
  };
  const fetch = vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json(update));
  pages.signIn('anna');
  void runUpdateCheck();
  await vi.waitFor(() => expect(pages.openOverlays).toHaveLength(1));
  fetch.mockRestore();
  pages.showLogin();
  pages.signIn('berta');
  await vi.waitFor(() => expect(pages.openOverlays).toHaveLength(1));
});
