import { expect, test } from 'vitest';
import { Conversation } from './conversation';

test('the service is told all that was said, the same question twice, and no broken answer to the last one', () => {
  const talk = new Conversation(true);
  talk.ask('宜静？');
  talk.answer('宜').add('静');
  talk.ask('宜静？');
  talk.answer('不');
  const said = talk.unansweredTurns.slice(1).map(({ role, content }) => `${role}: ${content}`);
  expect(said).toEqual(['user: 宜静？', 'assistant: 宜静', 'user: 宜静？']);
  talk.answer('是');
  expect(talk.messages.map(({ text }) => text)).toEqual(['宜静？', '宜静', '宜静？', '是']);
});

test('the first question names a conversation, shortened from 16 characters on, each of them whole', () => {
  const titleOf = (length: number) => {
    const talk = new Conversation(false);
    talk.ask('🌙'.repeat(length));
    return talk.title;
  };
  expect(titleOf(15)).toBe('🌙'.repeat(15));
  expect(titleOf(16)).toBe(`${'🌙'.repeat(15)}...`);
});
