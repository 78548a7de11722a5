import { expect } from 'vitest';
import { enterMatter, openForm, saveAndLeave, selectOption } from './helpers/chart_form';
import { button, openSignedIn, testOnPhoneAndDesktop } from './helpers/harness';
import { readChart, readSavedCharts } from './helpers/hexagram_steps';
import { expectPageText } from './helpers/page_text';

testOnPhoneAndDesktop(
  'casts 梅花易数 by every method, saves and reopens the charts',
  async (size) => {
    const page = await openSignedIn(size);
    await openForm(page, '梅花易数', { moment: '2025-01-16T16:00:00' });
    const cast = async (method: string, enter?: () => Promise<unknown>) => {
      await selectOption(page, '起卦方式', method);
      await enterMatter(page, `以${method}问事`);
      await enter?.();
      await button(page, '开始分析').click();
      const chart = await readChart(page);
      await saveAndLeave(page);
      return chart;
    };
    const charts = [
      await cast('指定', async () => {
        for (const line of ['五爻', '二爻', '初爻']) await button(page, `${line}为阳`).click();
        await page.getByRole('button', { name: '初爻为阳', pressed: false }).waitFor();
        await button(page, '开始分析').click();
        await page.getByText('请选择动爻').waitFor();
        for (const line of ['五爻', '初爻']) await button(page, `${line}为动爻`).click();
        await expectPageText(page, '[五爻为动爻]');
        await expectPageText(page, '[✓初爻为动爻]');
      }),
      await cast('时间'),
      await cast('数字', async () => {
        await page.getByLabel('数字输入').fill('2024');
        await page.getByRole('switch', { name: '动爻加时辰' }).click();
        await page.getByText('动爻加时辰：开启').waitFor();
      }),
    ];
    expect(charts).toEqual([
      '火山旅 泽风大过 离为火 水泽节 雷火丰 指定起卦 ×01101 011110 101101 110010 101100',
      '泽火革 天风姤 泽山咸 山水蒙 火风鼎 农历起卦 ○01110 011111 001110 010001 011101',
      '泽水困 风火家人 雷水解 山火贲 水风井 数字起卦(2024)+动爻加时辰 0101○0 101011 010100 101001 011010',
    ]);
    const matters = ['指定', '时间', '数字'].map((method) => `以${method}问事`);
    expect(await readSavedCharts(page, matters)).toEqual(charts);
  },
);
