import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import {
  application,
  button,
  DESKTOP,
  FORM_FACTORS,
  openWindow,
  PHONE,
  storePreferences,
  waitForFocus,
} from './helpers/harness';

async function openLogin(size: typeof PHONE) {
  const page = await openWindow(size);
  await button(page, '同意').click();
  return page;
}

test.each(FORM_FACTORS)(
  'signs in a new phone number with an SMS code, and signs out, on a %s',
  async (form, size) => {
    const phone = `1380000000${FORM_FACTORS.findIndex(([name]) => name === form)}`;
    const page = await openLogin(size);
    expect(await page.getByText('探索命理之奥秘').count()).toBe(form === 'phone' ? 0 : 1);
    await page.getByLabel('手机号').fill(phone);
    await page.keyboard.press('Enter');
    await waitForFocus(page.getByLabel('验证码'));
    await button(page, '获取验证码').click();
    await page.getByText(/请.*用户协议/).waitFor();
    expect(application.smsCode(phone)).toBe('');

    await page.getByLabel('已阅读并同意').check();
    await button(page, '获取验证码').click();
    await page.getByRole('button', { name: /^\d+秒后重试$/, disabled: true }).waitFor();
    await page.getByLabel('验证码').fill('12345');
    await button(page, '立即登录').click();
    await page.getByText('验证码格式不正确').first().waitFor();

    await page.getByLabel('验证码').fill(application.smsCode(phone));
    expect(await page.getByRole('main').getByText('验证码格式不正确').count()).toBe(0);
    await button(page, '立即登录').click();
    await page.getByText('登录成功').waitFor();
    await expect.poll(() => page.getByLabel('手机号').count()).toBe(0);

    await page.reload();
    if (form === 'phone') {
      await button(page, '我的').click();
      await page.getByText('会员').click();
      await button(page, '设置').click();
    } else {
      await button(page, '设置').click();
    }
    await button(page, '退出登录').click();
    await button(page, '退出').click();
    await page.getByText('已退出登录').waitFor();
    await page.getByLabel('手机号').waitFor();
  },
);

test('registers a new phone number with a password, and keeps the form when the window is resized', async () => {
  const phone = '13800000009';
  const page = await openLogin(DESKTOP);
  await button(page, '密码登录').click();
  const form = page.getByRole('region', { name: '密码登录' });
  await form.getByLabel('手机号').fill(phone);
  await form.getByLabel('密码', { exact: true }).fill('abcdefg1-');
  await page.setViewportSize(PHONE);
  await form.getByLabel('已阅读并同意').check();
  await form.getByRole('button', { name: '立即登录' }).click();
  await form.getByText('密码需包含至少一个大写字母').waitFor();
  await form.getByLabel('密码', { exact: true }).fill('Abcdefg1-');
  await form.getByRole('button', { name: '立即登录' }).click();

  const dialog = page.getByRole('dialog');
  await dialog.getByText(`验证码已发送至 ${phone}`).waitFor();
  await dialog.getByRole('button', { name: /^重新发送 \(\d+s\)$/, disabled: true }).waitFor();
  const code = application.smsCode(phone);
  for (const typed of [code === '000000' ? '000001' : '000000', code]) {
    await dialog.getByLabel('验证码').fill(typed);
    await dialog.getByRole('button', { name: '确定' }).click();
    if (typed !== code) await dialog.getByText('验证码错误').waitFor();
  }
  await page.getByText('注册成功').waitFor();
});

/** Opens the login form, and returns a function that signs in a registered user with a password. */
async function openLoginOfUser(phone: string) {
  const page = await openLogin(DESKTOP);
  const password = '密码';
  const ownPassword = 'Abcdefg1-';
  const login = (more: object) =>
    page.request.post(`${application.url}/api/user/login`, {
      data: { login_type: 'password', phone, password: ownPassword, ...more },
    });
  await login({});
  await login({ code: application.smsCode(phone) });
  const signIn = async (tab: Page) => {
    await button(tab, '密码登录').click();
    const form = tab.getByRole('region', { name: '密码登录' });
    await form.getByLabel('手机号').fill(phone);
    await form.getByLabel(password, { exact: true }).fill(ownPassword);
    await form.getByLabel('已阅读并同意').check();
    await form.getByRole('button', { name: '立即登录' }).click();
    await button(tab, '设置').waitFor();
  };
  return { page, signIn };
}

test('signing out in one tab keeps unsaved text and an open dialog in another until the same user signs in again', async () => {
  const { page, signIn } = await openLoginOfUser('13800000010');
  await signIn(page);
  await button(page, '我的').click();
  await page.getByRole('button', { name: '我的命库' }).click();
  await button(page, '添加人物').click();
  await page.getByRole('textbox', { name: '姓名' }).fill('林黛玉');
  await button(page, /^分组标签/).click();
  await button(page, '朋友').click();

  const other = await page.context().newPage();
  await other.goto(application.url);
  await button(other, '设置').click();
  await button(other, '退出登录').click();
  await button(other, '退出').click();
  await page.getByLabel('手机号').click();
  await signIn(other);
  await expect.poll(() => page.getByLabel('手机号').count()).toBe(0);
  await button(page, '确定').click();
  await button(page, /^分组标签.*朋友/).waitFor();
  expect(await page.getByRole('textbox', { name: '姓名' }).inputValue()).toBe('林黛玉');
  await page.getByRole('textbox', { name: '姓名' }).click();
});

test('loads the home page when the user signs in again after the session has expired', async () => {
  const { page, signIn } = await openLoginOfUser('13800000011');
  await signIn(page);
  await storePreferences(page, { access_token: 'expired', refresh_token: 'expired' });
  await page.reload();
  await page.getByText('加载失败').first().waitFor({ state: 'attached' });
  await signIn(page);
  await button(page, '命理').waitFor();
  await expect.poll(() => page.getByText('加载失败').count()).toBe(0);
});
