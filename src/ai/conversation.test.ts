import { expect, test, vi } from 'vitest';
import { preferences } from '../app/stores/preferences';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { ChartRecord } from '../charts/records/chart_record';
import { ShuShuType } from '../charts/records/shu_shu_type';
import { ChatConversation, getUserConversations } from './conversation';

test('sends the whole conversation with repeated questions, but no interrupted answer to the last one', () => {
  const conversation = new ChatConversation(true);
  conversation.ask('宜静？');
  conversation.answer('宜').append('静');
  conversation.ask('宜静？');
  conversation.answer('不');
  const messages = conversation.requestMessages
    .slice(1)
    .map(({ role, content }) => `${role}: ${content}`);
  expect(messages).toEqual(['user: 宜静？', 'assistant: 宜静', 'user: 宜静？']);
  conversation.answer('是');
  expect(conversation.messages.map(({ text }) => text)).toEqual(['宜静？', '宜静', '宜静？', '是']);
});

test('introduces the consultant in the first conversation, and tells the service the date in each', () => {
  vi.useFakeTimers({ now: new Date(2025, 11, 21, 9, 40) });
  const [first, second] = [true, false].map(
    (isFirst) => new ChatConversation(isFirst).requestMessages[0].content,
  );
  vi.useRealTimers();
  expect([first, second].map((text) => text.includes('你是Lumivar，一位专业的命理顾问'))).toEqual([
    true,
    false,
  ]);
  for (const text of [first, second]) {
    expect(text).toMatch(/今天是2025年12月21日，农历十一月初二，乙巳年 戊子月 甲子日。$/);
  }
});

test('merges questions without an answer between them into one message, each after its chart', () => {
  const conversation = new ChatConversation(true);
  const record = new ChartRecord({
    shuShuType: ShuShuType.liuYao,
    qiGuaTime: LocalDateTime.of(2024, 5, 1),
    paiPanParams: {},
  });
  conversation.ask('问财', { record, prompt: '卦一' });
  conversation.ask('问行', { record, prompt: '卦二' });
  const [persona, question, ...others] = conversation.requestMessages;
  expect([persona.role, question.role, others]).toEqual(['system', 'user', []]);
  expect(question.content).toMatch(/卦一\n\n【问题】\n问财\n\n【术数】.*卦二\n\n【问题】\n问行$/s);
});

test('shows the conversations of a user to no other, and again when they return', async () => {
  const conversationsOf = async (user: string) => {
    await preferences.trySet('user_id', user);
    return getUserConversations();
  };
  const conversation = new ChatConversation(true);
  (await conversationsOf('7')).conversations = [conversation];
  expect((await conversationsOf('8')).conversations).toEqual([]);
  expect((await conversationsOf('7')).conversations).toEqual([conversation]);
});

test('titles a conversation by its first question, truncated to 15 whole characters', () => {
  const titleOf = (length: number) => {
    const conversation = new ChatConversation(false);
    conversation.ask('🌙'.repeat(length));
    return conversation.title;
  };
  expect(titleOf(15)).toBe('🌙'.repeat(15));
  expect(titleOf(16)).toBe(`${'🌙'.repeat(15)}...`);
});
