import { beforeEach, expect, test, vi } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { BirthRecord, birthRecords } from '../../people/birth_records';
import { baziMethod } from '../bazi/method';
import { ChartOwnerSection } from '../forms/owner_section';
import { initialQimenOptions } from '../qimen/engine/options';
import { qimenMethod } from '../qimen/method';
import type { QizhengChartState } from '../qizheng/chart_state';
import { qizhengMethod } from '../qizheng/method';
import { chartsOf } from '../records/chart_client';
import { chartRecords } from '../records/chart_record_store';
import { exportChartRecords, importChartRecords } from '../records/import_export';
import { ziweiMethod } from '../ziwei/method';
import type { ChartMethod } from './chart_method';
import { SecondTabbarState } from './second_tabbar_state';

vi.stubGlobal('window', {
  innerWidth: 1440,
  innerHeight: 900,
  addEventListener() {},
  removeEventListener() {},
});
vi.stubGlobal('document', Object.assign(new EventTarget(), { querySelectorAll: () => [] }));

/** The expected client of each saved chart, by id; '' for a person who isn't in the library. */
let expectedClients: Map<string, string>;

/** Checks that the page of every client lists exactly their charts. */
function checkPages() {
  const all = chartRecords.loadAll();
  expect(all.map(({ id }) => id).sort()).toEqual([...expectedClients.keys()].sort());
  for (const client of birthRecords.loadAll()) {
    const listed = chartsOf(client, all).map(({ id }) => id);
    const expected = [...expectedClients].flatMap(([id, owner]) => (owner === client.id ? id : []));
    expect([client.name, client.id, listed.sort()]).toEqual([
      client.name,
      client.id,
      expected.sort(),
    ]);
  }
}

async function save(chart: SecondTabbarState, owner: string, note = '') {
  chart.start();
  if (note) {
    chart.notes.edit(() =>
      JSON.stringify({ blocks: [{ type: 'paragraph', content: { text: [{ text: note }] } }] }),
    );
  }
  expect(await chart.save()).toBe(true);
  // It doesn't replace another client's chart.
  expect(expectedClients.get(chart.recordId!) || owner).toBe(owner);
  expectedClients.set(chart.recordId!, owner);
  chart.life.end();
  checkPages();
  return chart;
}

/** Casts a chart as the form for births does, for a person from the library or typed in. */
async function castBirth(method: ChartMethod, section: ChartOwnerSection) {
  const owner = await section.confirmOwner();
  return new SecondTabbarState(method, owner, { person: section.person });
}

async function castFor(method: ChartMethod, id: string) {
  const section = new ChartOwnerSection();
  section.set('selectMode', true);
  section.pickPerson(birthRecords.findById(id)!);
  return castBirth(method, section);
}

/** Casts a chart as the form for questions does. */
function ask(time: string, id?: string, matter?: string) {
  const owner = birthRecords.findById(id ?? '');
  const occasion = {
    divineTime: LocalDateTime.parse(time),
    guestInfo: owner?.name,
    questionData: matter,
  };
  const input = { ...initialQimenOptions, ...occasion };
  return new SecondTabbarState(qimenMethod, input, { person: owner });
}

const CLIENTS = [
  ['芳1', '王芳', '女', '1990-05-20 08:30'],
  ['芳2', '王芳', '女', '1975-03-02 21:10'],
  ['双1', '李明', '男', '1988-08-08 06:00'],
  ['双2', '李亮', '男', '1988-08-08 06:00'],
  ['不详1', '赵一', '男', '1966-01-01 00:00'],
  ['不详2', '钱二', '男', '1966-01-01 00:00'],
];

beforeEach(async () => {
  expectedClients = new Map();
  for (const [id, name, gender, birth] of CLIENTS) {
    await birthRecords.save(
      new BirthRecord({
        id,
        name,
        gender,
        category: '客户',
        birthDate: LocalDateTime.parse(birth),
      }),
    );
  }
  for (let i = 0; i < 34; i++) {
    const birthDate = LocalDateTime.of(1960 + i, 1 + (i % 12), 1 + (i % 28), i % 24, 15);
    await birthRecords.save(
      new BirthRecord({ id: `${i}`, name: `客${i}`, gender: '女', category: '客户', birthDate }),
    );
  }
});

test('assigns each chart to its client through five days with forty clients and corrections in between', async () => {
  for (const [id] of CLIENTS) {
    for (const method of [baziMethod, ziweiMethod, qizhengMethod]) {
      await save(await castFor(method, id), id, `${id}初盘`);
    }
    await save(ask('2025-04-07 10:00', id), id);
    await save(ask('2025-04-07 10:00', id, '问财'), id, `${id}问财`);
  }
  await save(ask('2025-04-07 10:00'), '', '路过');

  // A name and a birth are corrected, and their charts recast: the question counts as the same, the
  // birth as another one.
  await birthRecords.update('芳1', { birthDate: LocalDateTime.parse('1990-05-20 09:40') });
  await birthRecords.update('双1', { name: '李铭' });
  checkPages();
  const before = chartRecords.loadAll().length;
  for (const id of ['芳1', '双1']) {
    const again = await save(ask('2025-04-07 10:00', id, '问财'), id);
    expect(again.notes.note).toContain(`${id}问财`);
  }
  const birth = await save(await castFor(baziMethod, '双1'), '双1');
  expect(birth.notes.note).toContain('双1初盘');
  expect(chartRecords.loadAll()).toHaveLength(before);
  await save(await castFor(baziMethod, '芳1'), '芳1');
  expect(chartRecords.loadAll()).toHaveLength(before + 1);

  // A client had the name of a twin, who is added only now.
  await birthRecords.update('双2', { name: '李丽' });
  const twin = { ...birthRecords.findById('双2')!, id: '双3', name: '李亮', former: [] };
  await birthRecords.save(new BirthRecord(twin));
  checkPages();

  // An unknown hour of birth is determined by turning the chart.
  const search = await castFor(qizhengMethod, '不详1');
  (search.chart as QizhengChartState).stepSelectedMoment('hour', 7);
  await save(search, '不详1');
  await birthRecords.update('不详1', { birthDate: LocalDateTime.parse('1966-01-01 07:00') });
  checkPages();

  // A new client is typed in, and saved to the library on coming back the next day.
  const form = new ChartOwnerSection();
  form.set('name', '孙三');
  form.set('birthTime', LocalDateTime.parse('1999-09-09 09:00'));
  const walkIn = await save(await castBirth(baziMethod, form), '', '孙三初盘');
  form.set('saveToLibrary', true);
  const again = await castBirth(baziMethod, form);
  const [sun] = birthRecords.loadAll();
  expectedClients.set(walkIn.recordId!, sun.id);
  expect((await save(again, sun.id)).recordId).toBe(walkIn.recordId);

  // The charts are imported on a phone, where the clients were entered with their current data.
  const { file } = await exportChartRecords();
  for (const client of birthRecords.loadAll()) {
    await birthRecords.delete(client.id);
    await birthRecords.save(new BirthRecord({ ...client, id: `手机${client.id}`, former: [] }));
  }
  await importChartRecords(file, 'replace');
  for (const [chart, owner] of expectedClients) {
    if (owner) expectedClients.set(chart, `手机${owner}`);
  }
  checkPages();
});
