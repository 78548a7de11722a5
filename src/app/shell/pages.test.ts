import { expect, test } from 'vitest';
import { Pages } from './pages';

function signedIn() {
  const pages = new Pages();
  pages.signIn('anna');
  return pages;
}

const views = (layers: readonly { view: unknown }[]) => layers.map((layer) => layer.view);

test('closes the last opened layer on back, unless its handler prevents it', async () => {
  const pages = signedIn();
  let mayLeave = false;
  const page = pages.open('page', 'page', { onBack: () => mayLeave });
  void pages.open('dialog', 'dialog');
  void pages.open('page', 'page above the dialog');
  expect(views(pages.openOverlays)).toEqual(['dialog', 'page above the dialog']);

  await pages.back();
  await pages.back();
  await pages.back();
  expect(views(pages.openPages)).toEqual(['page']);
  mayLeave = true;
  await pages.back();
  expect(await page).toBeUndefined();
  expect(await pages.back()).toBe(false);
});

test('closes a form only once the user has answered whether to discard the input', async () => {
  const pages = signedIn();
  let answer = (_mayClose: boolean) => {};
  void pages.open('page', 'form', {
    onBack: () => new Promise<boolean>((resolve) => (answer = resolve)),
  });
  for (const [mayClose, open] of [
    [false, ['form']],
    [true, []],
  ] as const) {
    const back = pages.back();
    await Promise.resolve();
    expect(views(pages.openPages)).toEqual(['form']);
    answer(mayClose);
    expect([await back, views(pages.openPages)]).toEqual([true, open]);
  }
  void pages.open('dialog', 'terms', { dismissible: false });
  expect([await pages.back(), views(pages.openOverlays)]).toEqual([true, ['terms']]);
});

test('keeps the pages of each section, and resolves a layer only once, to the value it is closed with', async () => {
  const pages = signedIn();
  const result = pages.open('page', 'of home');
  pages.selectSection('tools');
  void pages.open('page', 'of tools');
  expect(views(pages.stack)).toEqual(['of tools']);
  pages.selectSection('home');

  const covered = () => (['home', 'tools'] as const).map(pages.isCovered);
  expect(covered()).toEqual([true, true]);
  const { id } = pages.top!;
  pages.close(id, 'first');
  expect(covered()).toEqual([false, true]);
  pages.close(id, 'second');
  expect(await result).toBe('first');
  expect(pages.stack).toHaveLength(1); // until its exit animation has ended
  pages.remove(id);
  expect(pages.stack).toHaveLength(0);
});

test('closes everything on signing out, and resolves what callers wait for', async () => {
  const pages = signedIn();
  const results = [pages.open('page', 'page'), pages.open('dialog', 'dialog')];
  pages.signOut();
  expect(await Promise.all(results)).toEqual([undefined, undefined]);
  expect(pages.top).toBeUndefined();
});

test('keeps open pages behind the login, and restores them only for the same user', () => {
  const pages = signedIn();
  pages.selectSection('tools');
  void pages.open('page', 'half-filled form');
  void pages.open('dialog', 'question');
  for (const [user, open] of [
    ['anna', ['half-filled form', 'question']],
    ['berta', []],
  ] as const) {
    pages.showLogin();
    expect(pages.top).toBeUndefined();
    void pages.open('dialog', 'registration');
    pages.signIn(user);
    expect(views([...pages.openPages, ...pages.openOverlays])).toEqual(open);
  }
});
