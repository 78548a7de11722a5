import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { maskPhone } from '../src/account/form_validation';
import {
  application,
  button,
  chooseFiles,
  DESKTOP,
  openSignedIn,
  openWindow,
  PHONE,
  readPreferences,
  testOnPhoneAndDesktop,
  waitForFocus,
} from './helpers/harness';
import { expectPageText } from './helpers/page_text';

const row = (page: Page, label: string) =>
  page.getByRole('button', { name: new RegExp(`^${label}`) });

async function openSettings(size: typeof PHONE, phone?: string) {
  const page = await openSignedIn(size, phone);
  await showSettings(page, size);
  return page;
}

async function showSettings(page: Page, size: typeof PHONE) {
  if (size === PHONE) {
    await button(page, '我的').click();
    await page.getByText('会员').click();
    await button(page, '设置').click();
  } else {
    await button(page, '设置').click();
  }
  await page.getByRole('heading', { name: '用户信息' }).waitFor();
}

testOnPhoneAndDesktop('saves changes to the profile and its avatar', async (size) => {
  const page = await openSettings(size);
  await row(page, '昵称').click();
  const nickname = page.getByRole('textbox', { name: '昵称' });
  await nickname.fill(' ');
  await button(page, '保存').click(); // a nickname can't be removed
  await nickname.waitFor({ state: 'detached' });
  await row(page, '昵称').click();
  expect(await nickname.inputValue()).not.toBe('');
  await nickname.fill('潇湘妃子');
  await page.context().setOffline(true);
  await button(page, '保存').click();
  await page.getByText(/^昵称更新失败/).waitFor();
  await page.context().setOffline(false);
  await page.keyboard.press('Escape');
  await page
    .getByRole('dialog', { name: '保存修改' })
    .getByRole('button', { name: '保存', exact: true })
    .click();
  await page.getByText('昵称更新成功').waitFor();

  await row(page, '喜好').click();
  await page.getByRole('textbox', { name: '新标签' }).fill('风水，八字,紫微');
  await button(page, '删除风水').click();
  await button(page, '保存').click();
  await page.getByText('八字,紫微').waitFor();

  await row(page, '简介').click();
  await page.getByRole('textbox', { name: '简介' }).fill('质本洁来还洁去');
  await button(page, '保存').click();
  for (const result of ['性别更新失败', '性别更新成功']) {
    await page.context().setOffline(result === '性别更新失败');
    await row(page, '性别').click();
    await button(page, '女').click();
    await page.getByText(result).waitFor();
  }
  await row(page, '性别').click();
  await expect.poll(() => page.evaluate(() => document.activeElement!.textContent)).toBe('女');
  await button(page, '未设置').click();
  await row(page, '性别').getByText('未设置').waitFor();
  await row(page, '生辰').click();
  await page.getByRole('listbox', { name: '月', exact: true }).press('ArrowDown');
  await button(page, '确定').click();
  await page.getByText('生日更新成功').waitFor();

  await chooseFiles(page, () => row(page, '头像').click(), 'public/icons/app-512.png');
  await button(page, '完成').click();
  await page.getByText('头像更新成功').waitFor();
  const gif = { name: '动图.gif', mimeType: 'image/gif' };
  await chooseFiles(page, () => row(page, '头像').click(), {
    ...gif,
    buffer: Buffer.alloc(3_000_000),
  });
  await expectPageText(
    page,
    '## GIF 超出大小限制 是否改为上传静态首帧（推荐）？ [取消] [静态首帧]',
  );
  await button(page, '取消').click();
  const smallest = Buffer.from(
    'R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7',
    'base64',
  );
  const avatar = row(page, '头像').locator('img');
  const cropped = await avatar.getAttribute('src');
  // isn't cropped.
  await chooseFiles(page, () => row(page, '头像').click(), { ...gif, buffer: smallest });
  await expect.poll(() => avatar.getAttribute('src')).not.toBe(cropped);
  await page.reload();
  await showSettings(page, size);
  await expectPageText(
    page,
    '[昵称 潇湘妃子] [简介 质本洁来还洁去] [性别 未设置] [喜好 八字,紫微] [生辰',
  );
  await row(page, '生辰').getByText('年02月01日').waitFor();
  await expect
    .poll(() => avatar.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(0);
  expect(await avatar.getAttribute('src')).toContain('/files/');
  if (size === PHONE) return;
  await button(page, '我的').click();
  await button(page, '质本洁来还洁去').click();
  await expectPageText(page, '## 我的简介 [关闭] 质本洁来还洁去');
});

testOnPhoneAndDesktop(
  'changes the phone number, sets a password and deletes the account',
  async (size, form) => {
    const [phone, next] =
      form === 'phone' ? ['13700000001', '13700000002'] : ['13700000003', '13700000004'];
    const page = await openSettings(size, phone);
    await row(page, '手机号').click();
    await button(page, '发送验证码').click();
    await page.getByText('验证码已发送到原手机号').waitFor();
    await page.getByLabel('原机验证码').fill(application.smsCode(phone));
    await page.keyboard.press('Enter');
    await waitForFocus(page.getByLabel('新手机号'));
    await page.getByLabel('新手机号').fill(next);
    await button(page, '发送新机验证码').click();
    await page.getByText('验证码已发送到新手机号').waitFor();
    await page.getByLabel('新机验证码').fill('000000');
    await button(page, '确认换绑').click();
    await page.getByText('验证码错误，请检查后重试').waitFor();
    await page.getByLabel('新机验证码').fill(application.smsCode(next));
    await button(page, '确认换绑').click();
    await page.getByText('手机号换绑成功').waitFor();
    await row(page, '手机号')
      .getByText(form === 'phone' ? next : maskPhone(next))
      .waitFor();

    await row(page, '密码').click();
    await button(page, '更改密码').click();
    await page.getByText('您还没有密码，请用验证码设置').waitFor();
    await setPassword(page, next, '重置密码');
    await page.getByText('密码重置成功').waitFor();
    await expect.poll(() => page.getByLabel('确认新密码').count()).toBe(0);
    await row(page, '密码').click();
    await button(page, '更改密码').first().click();
    await page.getByLabel('旧密码').fill('abcdeg');
    await page.getByLabel('新密码', { exact: true }).fill('12345678');
    await page.getByLabel('确认新密码').fill('12345678');
    await button(page, '更改密码').last().click();
    await page.getByText('这个密码太常见，容易被猜中').waitFor();
    await page.getByLabel('新密码', { exact: true }).fill('林妹妹2026');
    await page.getByLabel('确认新密码').fill('林妹妹2026');
    await button(page, '更改密码').last().click();
    await page.getByText('密码错误').waitFor();
    await page.getByLabel('旧密码').fill('abcdef');
    await button(page, '更改密码').last().click();
    await page.getByText('密码修改成功').waitFor();

    await button(page, '注销账户').click();
    const clearsDevice = form === 'phone';
    if (clearsDevice) await page.getByLabel(/^同时清除此设备上的/).check();
    await button(page, '确认注销').click();
    if (clearsDevice) return page.getByText('隐私保护提示').first().waitFor();
    await page.getByText('账户已注销').waitFor();
    await page.reload();
    await page.getByLabel('手机号').waitFor();
    expect(await readPreferences(page)).toHaveProperty('privacy_agreement_agreed', true);
  },
);

testOnPhoneAndDesktop('resets a forgotten password with an SMS code', async (size, form) => {
  const phone = form === 'phone' ? '13700000005' : '13700000006';
  await openSignedIn(size, phone);
  const page = await openWindow(size);
  await button(page, '同意').click();
  await button(page, '密码登录').click();
  await page.getByLabel('手机号').last().fill(phone);
  await page.getByRole('button', { name: /^忘记密码/ }).click();
  await setPassword(page, phone, '重置密码');
  await page.getByText('密码已重置，请使用新密码登录').waitFor();
  await expect.poll(() => page.getByLabel('确认新密码').count()).toBe(0);

  await page.getByLabel('手机号').last().fill(phone);
  await page.getByLabel('密码', { exact: true }).fill('abcdef');
  await page.getByLabel('已阅读并同意').last().check();
  await button(page, '立即登录').last().click();
  await page.getByText('登录成功').waitFor();
});

test('binds a phone number at the first WeChat login', async () => {
  const phone = '13700000007';
  const page = await openWindow(PHONE);
  await page.evaluate(() => localStorage.setItem('wechat', 'anna'));
  await button(page, '同意').click();
  await page.getByLabel('已阅读并同意').check();
  await button(page, '微信登录').click();
  const form = page.locator('form').filter({ hasText: '设置密码' });
  await form.getByLabel('手机号').fill(phone);
  await form.getByRole('button', { name: '获取验证码' }).click();
  await page.getByText('验证码已发送').waitFor();
  await form.getByLabel('验证码').fill(application.smsCode(phone));
  await form.getByLabel('设置密码').fill('Abcdefg1-');
  await form.getByLabel('确认密码').fill('Abcdefg1-');
  await form.getByRole('button', { name: '确认并登录' }).click();
  await page.getByText('已绑定并登录', { exact: true }).waitFor();
  await page.getByText('会员').click();
  await button(page, '设置').click();
  await page.getByText('已绑定', { exact: true }).waitFor();
});

test('binds WeChat in the settings on a desktop, then another WeChat user', async () => {
  const phone = '13700000008';
  const page = await openSettings(DESKTOP, phone);
  await page.evaluate(() => localStorage.setItem('wechat', 'berta'));
  await row(page, '微信').click();
  await button(page, '绑定').click();
  await page.getByText('请先获取微信授权').waitFor();
  await expectPageText(page, '未获取微信授权 [获取授权]');
  await button(page, '获取授权').click();
  await expectPageText(page, '已获取微信授权 [获取授权]');
  for (const [code, message, shown] of [
    [4009, '', '该微信账号已被其他账号绑定'],
    [5000, '微信服务繁忙', '微信服务繁忙'],
  ]) {
    await page.route('**/wechat/bind', (route) => route.fulfill({ json: { code, message } }), {
      times: 1,
    });
    await button(page, '绑定').click();
    await page.getByText(String(shown)).first().waitFor();
  }
  await button(page, '绑定').click();
  await page.getByText('绑定成功').waitFor();
  await page.getByText('已绑定', { exact: true }).waitFor();

  await page.evaluate(() => localStorage.setItem('wechat', 'clara'));
  await row(page, '微信').click();
  await button(page, '换绑微信').click();
  await button(page, '获取授权').click();
  await button(page, '确认换绑').click();
  await page.getByText('请输入原机验证码').first().waitFor();
  await button(page, '发送验证码').click();
  await page.getByText('验证码已发送到原手机号').waitFor();
  await page.getByLabel('原机验证码').fill(application.smsCode(phone));
  await button(page, '确认换绑').click();
  await page.getByText('换绑成功').waitFor();
  await expect.poll(() => page.getByLabel('原机验证码').count()).toBe(0);
});

async function setPassword(page: Page, phone: string, submit: string) {
  const form = page.locator('form').filter({ hasText: '确认新密码' });
  await form.getByRole('button', { name: '获取验证码' }).click();
  // Until then, the server returns an earlier one.
  await button(page, '换一张图片').locator('img').waitFor();
  await page.getByLabel('图形验证码', { exact: true }).fill(application.captcha());
  await button(page, '确定').click();
  await page.getByText('验证码已发送，请注意查收').waitFor();
  await form.getByLabel('验证码').fill('12345');
  await page.keyboard.press('Enter');
  await waitForFocus(form.getByLabel('新密码', { exact: true }));
  await form.getByLabel('新密码', { exact: true }).fill('abcdef');
  await form.getByLabel('确认新密码').fill('abcdefg');
  await form.getByRole('button', { name: submit }).click();
  await form.getByText('请输入6位验证码').waitFor();
  await form.getByLabel('验证码').fill(application.smsCode(phone));
  await form.getByRole('button', { name: submit }).click();
  await form.getByText('两次输入不一致').waitFor();
  await form.getByLabel('确认新密码').fill('abcdef');
  await form.getByRole('button', { name: submit }).click();
}
