import { DESKTOP, openBrowser, openSignedIn, PHONE, startApplication, storePreferences, TABLET } from '/work/main/tests/harness.ts';
const which = process.argv[2] ?? 'all';
const app = await startApplication();
const browser = await openBrowser();
const record = (id: string, matter: string, notes?: string) => JSON.stringify({ id, shuShuType: 'BaZhai', guaZhu: '林一', qiGuaShiXiang: matter, qiGuaTime: '2024-05-01T10:00:00.000', notes: notes ?? null, paiPanParams: { orientation: '坐北朝南', gender: '男', year: 1990 }, savedTime: '2024-05-01T10:00:00.000' });
const run = (text: string, ...s: string[]) => ({ text, ...(s.length ? { styles: s.map((t) => { const [type, value] = t.split('='); return value ? { type, value } : { type }; }) } : {}) });
const b = (type: string, content: object, i: number) => ({ id: `b${i}`, type, position: i, content });
const blocks = [
  b('heading', { level: 1, text: [run('宅命相配')] }, 1),
  b('paragraph', { text: [run('命主为'), run('坎命', 'bold', 'color=#E53935'), run('，属东四命，宜居'), run('东四宅', 'highlight=#FFF3E0'), run('。卧房与灶位各有所宜，不可一概而论。')] }, 2),
  b('quote', { text: [run('宅以形势为身体，以泉水为血脉。')] }, 3),
  b('bulleted_list', { items: [{ text: [run('生气方：东南')], level: 1 }] }, 4),
  b('bulleted_list', { items: [{ text: [run('天医方：正东，可作书房，亦可安放老人卧室，采光宜足。')], level: 1 }] }, 5),
  b('numbered_list', { items: [{ text: [run('先定坐向')], level: 1 }] }, 6),
  b('numbered_list', { items: [{ text: [run('再排游年')], level: 1 }] }, 7),
  b('code_block', { content: [run('主卧移到东南后，三个月内再看一次。')], backgroundColor: '#E8F5E8' }, 8),
  b('divider', { style: 'line' }, 9),
  b('divination_record', { recordId: 'r2', embedMode: 'reference', displayMode: 'card' }, 10),
  b('audio', { url: 'local:x', duration: 125.4, caption: [{ text: '现场录音.m4a' }] }, 11),
  b('paragraph', { text: [{ text: '# 八宅', topic: { topicId: 't', topicName: '八宅' } }] }, 12),
  b('heading', { level: 3, text: [run('后续')] }, 13),
  b('paragraph', { text: [run('居中的一行', 'align=center')] }, 14),
];
for (const [name, size] of [['phone', PHONE], ['tablet', TABLET], ['desktop', DESKTOP]] as const) {
  if (which !== 'all' && which !== name) continue;
  const page = await openSignedIn(browser, app, size, `1390000010${size.width % 10}`);
  page.on('console', (m) => /error|warn/.test(m.type()) && console.log(name, m.type(), m.text().slice(0, 300)));
  page.on('pageerror', (e) => console.log(name, 'pageerror', String(e.stack).slice(0, 600)));
  const notes = JSON.stringify({ id: 'd', title: '八宅笔记：林一', blocks });
  await storePreferences(page, { saved_gua_xiang_list: [record('r1', '新居入住', notes), record('r2', '书房改动')] });
  await page.reload();
  await page.getByRole('button', { name: '我的', exact: true }).last().click();
  await page.getByRole('button', { name: '学习记录' }).last().click();
  await page.getByRole('button', { name: '新居入住' }).click();
  await page.waitForTimeout(800);
  const tab = name === 'phone' ? page.getByRole('tab', { name: '笔记' }) : page.getByText('笔记', { exact: true }).last();
  await tab.click();
  await page.waitForTimeout(900);
  await page.screenshot({ path: `/tmp/ed_${name}.png` });
  await page.getByText('再排游年').click();
  await page.keyboard.press('Enter');
  await page.keyboard.type('third');
  await page.waitForTimeout(400);
  await page.screenshot({ path: `/tmp/ed_${name}_edit.png` });
  await page.getByRole('button', { name: '添加块' }).click();
  await page.waitForTimeout(500);
  await page.screenshot({ path: `/tmp/ed_${name}_sheet.png` });
  await page.keyboard.press('Escape');
  await page.waitForTimeout(400);
  await page.evaluate(() => { document.documentElement.dataset.theme = 'dark'; });
  await page.getByText('主卧移到').click();
  await page.getByRole('button', { name: '文字颜色' }).click();
  await page.waitForTimeout(400);
  await page.screenshot({ path: `/tmp/ed_${name}_dark.png` });
}
await browser.close();
await app.stop();
