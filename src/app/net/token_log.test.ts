import { expect, test } from 'vitest';
import { describeToken } from './token_log';

const segment = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url');
const now = Date.UTC(2025, 0, 31);
const expiring = (seconds: number) =>
  `${segment({ alg: 'HS256' })}.${segment({ exp: now / 1000 + seconds })}.secret`;

test.each([
  ['a missing token', '', 'Token 不存在或为空'],
  ['a token with four parts', 'a.b.c.d', '解析失败: Invalid JWT format'],
  [
    'a token with truncated claims',
    `${segment({})}.abcde.x`,
    '解析失败: Failed to decode: Illegal base64url string',
  ],
  ['a token that expires in 90 s', expiring(90), '剩余1分钟'],
  ['a token that expired 5 min ago', expiring(-300), '已过期5分钟'],
  [
    'a token without an integer expiry',
    `${segment({})}.${segment({ exp: 'soon' })}.x`,
    'exp: soon',
  ],
])('describes %s without showing any of it', (_, token, text) => {
  const lines = describeToken('Access Token', token, now);
  expect(lines).toContain(text);
  expect(lines).not.toContain('secret');
});
