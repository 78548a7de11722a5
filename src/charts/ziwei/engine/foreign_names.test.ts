import { expect, test } from 'vitest';
import { LANGUAGES, translateKeyTo } from './foreign_names';
import { allKeys, earthlyBranchKeys, heavenlyStemKeys } from './names';

test.each([
  ['zh_TW', '流時 命宮 財帛 遷移 來因 天機 太陽 祿 廟 水二局 雙魚座 豬'],
  [
    'en_US',
    'Hourly|Ming Gong|Cai Bo|Qian Yi|Lai Yin|Tian Ji|Tai Yang|Lu|temple|Shui Er Ju|Pisces|Pig',
  ],
  [
    'ja_JP',
    'りゅうじ めいきゅう ざいはく せんい らいいん てんき たいよう かろく みょう すいにきょく うお座 いのしし',
  ],
  ['ko_KR', '유시 명궁 재백 천이 내인 천기 태양 화록 묘 수이국 물고기자리 돼지'],
  ['th_TH', 'รายชั่วโมง|มิงกง|ไชปอ|เชียนยี|ไลยิน|เทียนจี|ไทยาง|ลู่|เปี่ยว|ซุยเออร์จู|ราศีมีน|หมู'],
  [
    'vi_VN',
    'Lưu thời|Mệnh cung|Tài bạch|Thiên di|Lai nhân|Thiên cơ|Thái dương|Lộc|Miếu|Thủy nhị cục|Song Ngư|Lợn',
  ],
] as const)('translates keys to %s', (language, names) => {
  const keys = [
    'hourly',
    'soulPalace',
    'wealthPalace',
    'surfacePalace',
    'originalPalace',
    'tianJiMaj',
    'taiYangMaj',
  ];
  const translated = [...keys, 'siHuaLu', 'miao', 'water2nd', 'pisces', 'pig'].map((key) =>
    translateKeyTo(language, key),
  );
  expect(translated).toEqual(names.split(names.includes('|') ? '|' : ' '));
});

test.each([
  [
    'ja_JP',
    'こう おつ へい てい ぼ き こう しん じん き',
    'し ちゅう いん ぼう しん し ご び しん ゆう じゅつ がい',
  ],
  ['ko_KR', '갑 을 병 정 무 기 경 신 임 계', '자 축 인 묘 진 사 오 미 신 유 술 해'],
  [
    'vi_VN',
    'Giáp Ất Bính Đinh Mậu Kỷ Canh Tân Nhâm Quý',
    'Tý Sửu Dần Mão Thìn Tỵ Ngọ Mùi Thân Dậu Tuất Hợi',
  ],
] as const)('names stems and branches in %s', (language, stems, branches) => {
  const namesOf = (keys: readonly string[]) =>
    keys.map((key) => translateKeyTo(language, key)).join(' ');
  expect([namesOf(heavenlyStemKeys), namesOf(earthlyBranchKeys)]).toEqual([stems, branches]);
});

test('has a name for every key in every language', () => {
  const unnamed = LANGUAGES.flatMap((language) =>
    allKeys
      .filter((key) => translateKeyTo(language, key) === key)
      .map((key) => `${language} ${key}`),
  );
  expect(unnamed).toEqual([]);
});
