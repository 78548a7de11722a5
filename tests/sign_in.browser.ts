import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { application, DESKTOP, FORMS, openWindow, PHONE } from './harness';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

async function openLogin(size: typeof PHONE) {
  const page = await openWindow(size);
  await button(page, '同意').click();
  return page;
}

test.each(FORMS)('a new number signs in with the code sent to it and signs out again, on a %s', async (form, size) => {
  const phone = `1380000000${FORMS.findIndex(([name]) => name === form)}`;
  const page = await openLogin(size);
  await page.getByLabel('手机号').fill(phone);
  await button(page, '获取验证码').click();
  await page.getByText(/请.*用户协议/).waitFor();
  expect(application.smsCode(phone)).toBe('');

  await page.getByLabel('已阅读并同意').check();
  await button(page, '获取验证码').click();
  await page.getByText(/^\d+秒后重试$/).waitFor();
  await page.getByLabel('验证码').fill('12345');
  await button(page, '立即登录').click();
  await page.getByText('验证码格式不正确').first().waitFor();

  await page.getByLabel('验证码').fill(application.smsCode(phone));
  await button(page, '立即登录').click();
  await page.getByText('登录成功').waitFor();
  await expect.poll(() => page.getByLabel('手机号').count()).toBe(0);

  await page.reload();
  if (form === 'phone') {
    await button(page, '我的').click();
    await page.getByText('会员').click();
  } else {
    await button(page, '设置').click();
  }
  await button(page, '退出登录').click();
  await button(page, '退出').click();
  await page.getByText('已退出登录').waitFor();
  await page.getByLabel('手机号').waitFor();
});

test('a new number registers with a password, and what was typed survives the turning of the window', async () => {
  const phone = '13800000009';
  const page = await openLogin(DESKTOP);
  await button(page, '密码登录').click();
  const form = page.getByRole('region', { name: '密码登录' });
  await form.getByLabel('手机号').fill(phone);
  await form.getByLabel('密码', { exact: true }).fill('Abcdefg1-');
  await page.setViewportSize(PHONE);
  await form.getByLabel('已阅读并同意').check();
  await form.getByRole('button', { name: '立即登录' }).click();

  const dialog = page.getByRole('dialog');
  await dialog.getByText(`验证码已发送至 ${phone}`).waitFor();
  await dialog.getByLabel('验证码').fill(application.smsCode(phone));
  await dialog.getByRole('button', { name: '确定' }).click();
  await page.getByText('注册成功').waitFor();
});
