import { expect, test } from 'vitest';
import { Navigator } from './navigator';

function signedIn() {
  const navigator = new Navigator();
  navigator.signIn('anna');
  return navigator;
}

const views = (layers: { view: unknown }[]) => layers.map((layer) => layer.view);

test('back closes what was opened last and leaves what refuses', async () => {
  const navigator = signedIn();
  let mayLeave = false;
  const page = navigator.open('page', 'page', { onBack: () => mayLeave });
  navigator.open('dialog', 'dialog');
  navigator.open('page', 'page above the dialog');
  expect(views(navigator.openOverlays)).toEqual(['dialog', 'page above the dialog']);

  await navigator.back();
  await navigator.back();
  await navigator.back();
  expect(views(navigator.openPages)).toEqual(['page']);
  mayLeave = true;
  await navigator.back();
  expect(await page).toBeUndefined();
  expect(await navigator.back()).toBe(false);
});

test('each section keeps its pages; a layer completes with the value it is closed with, once', async () => {
  const navigator = signedIn();
  const answer = navigator.open('page', 'of home');
  navigator.selectSection('tools');
  navigator.open('page', 'of tools');
  expect(views(navigator.pages)).toEqual(['of tools']);
  navigator.selectSection('home');

  const { id } = navigator.top!;
  navigator.close(id, 'first');
  navigator.close(id, 'second');
  expect(await answer).toBe('first');
  expect(navigator.pages).toHaveLength(1); // until its view has left the screen
  navigator.remove(id);
  expect(navigator.pages).toHaveLength(0);
});

test('signing out closes everything, and whoever waits for an answer goes on', async () => {
  const navigator = signedIn();
  const answers = [navigator.open('page', 'page'), navigator.open('dialog', 'dialog')];
  navigator.signOut();
  expect(await Promise.all(answers)).toEqual([undefined, undefined]);
  expect(navigator.top).toBeUndefined();
});

test('what a user had open waits behind the login for them, and for nobody else', () => {
  const navigator = signedIn();
  navigator.selectSection('tools');
  navigator.open('page', 'half-filled form');
  navigator.open('dialog', 'question');
  for (const [user, open] of [
    ['anna', ['half-filled form', 'question']],
    ['berta', []],
  ] as const) {
    navigator.coverByLogin();
    expect(navigator.top).toBeUndefined();
    navigator.open('dialog', 'registration');
    navigator.signIn(user);
    expect(views([...navigator.openPages, ...navigator.openOverlays])).toEqual(open);
  }
});
