import { expect, test, vi } from 'vitest';
import { CategoryFormState, type CategoryFormTexts } from './category_form';

const TEXTS = { withoutCategory: '?', withoutContent: '?', thanks: '!', notSent: '-' } as CategoryFormTexts;
const CATEGORY = { name: '其他', description: '', icon: 'more', colour: '' } as const;

test('a message is sent when it has a category and words, and stays until it has arrived', async () => {
  const send = vi.fn().mockRejectedValueOnce(new Error('away')).mockResolvedValue(undefined);
  const form = new CategoryFormState(TEXTS, send);
  form.setText('写不了');
  await form.submit();
  form.selectCategory(CATEGORY);
  form.setText(' \n\u3000');
  await form.submit();
  expect(send).not.toHaveBeenCalled();

  form.setText('写不了');
  await form.submit();
  expect([form.text, form.category?.name]).toEqual(['写不了', '其他']);
  await form.submit();
  expect(send).toHaveBeenLastCalledWith({ category: '其他', text: '写不了', pictures: [] });
  expect([form.text, form.category]).toEqual(['', undefined]);
});
