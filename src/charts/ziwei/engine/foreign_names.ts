import { type Mutagen, mutagenKeys, translateKey } from './names';

// The names of charts in other languages. They are Chinese words, so each is composed of the
// readings of its characters. Only names with a word of their own are listed below.

export const LANGUAGES = ['zh_TW', 'en_US', 'ja_JP', 'ko_KR', 'th_TH', 'vi_VN'] as const;
export type Language = (typeof LANGUAGES)[number];

/**
 * Each character with its traditional form and its readings in Mandarin, Japanese, Korean and
 * Vietnamese.
 */
const READINGS = `
紫 紫 zi し 자 tử · 微 微 wei び 미 vi · 天 天 tian てん 천 thiên · 机 機 ji き 기 cơ · 太 太 tai たい 태 thái
阳 陽 yang よう 양 dương · 武 武 wu ぶ 무 vũ · 曲 曲 qu きょく 곡 khúc · 同 同 tong どう 동 đồng · 廉 廉 lian れん 렴 liêm
贞 貞 zhen てい 정 trinh · 府 府 fu ふ 부 phủ · 阴 陰 yin いん 음 âm · 贪 貪 tan たん 탐 tham · 狼 狼 lang ろう 랑 lang
巨 巨 ju きょ 거 cự · 门 門 men もん 문 môn · 相 相 xiang しょう 상 tướng · 梁 梁 liang りょう 량 lương · 七 七 qi しち 칠 thất
杀 殺 sha さつ 살 sát · 破 破 po は 파 phá · 军 軍 jun ぐん 군 quân · 左 左 zuo さ 좌 tả · 辅 輔 fu ほ 보 phụ
右 右 you う 우 hữu · 弼 弼 bi ひつ 필 bật · 文 文 wen ぶん 문 văn · 昌 昌 chang しょう 창 xương · 禄 祿 lu ろく 록 lộc
存 存 cun そん 존 tồn · 马 馬 ma ば 마 mã · 擎 擎 qing けい 경 kình · 羊 羊 yang よう 양 dương · 陀 陀 tuo だ 타 đà
罗 羅 luo ら 라 la · 火 火 huo か 화 hỏa · 星 星 xing せい 성 tinh · 铃 鈴 ling れい 령 linh · 魁 魁 kui かい 괴 khôi
钺 鉞 yue えつ 월 việt · 地 地 di ち 지 địa · 空 空 kong くう 공 không · 劫 劫 jie ごう 겁 kiếp · 刑 刑 xing けい 형 hình
姚 姚 yao よう 요 diêu · 解 解 jie かい 해 giải · 神 神 shen しん 신 thần · 煞 煞 sha さつ 살 sát · 喜 喜 xi き 희 hỷ
官 官 guan かん 관 quan · 福 福 fu ふく 복 phúc · 哭 哭 ku こく 곡 khốc · 虚 虛 xu きょ 허 hư · 龙 龍 long りゅう 룡 long
池 池 chi ち 지 trì · 凤 鳳 feng ほう 봉 phượng · 阁 閣 ge かく 각 các · 红 紅 hong こう 홍 hồng · 鸾 鸞 luan らん 란 loan
孤 孤 gu こ 고 cô · 辰 辰 chen しん 진 thìn · 寡 寡 gua か 과 quả · 宿 宿 su しゅく 숙 tú · 蜚 蜚 fei ひ 비 phi
碎 碎 sui さい 쇄 toái · 台 台 tai たい 태 thai · 封 封 feng ほう 봉 phong · 诰 誥 gao こう 고 cáo · 巫 巫 wu ふ 무 vu
月 月 yue げつ 월 nguyệt · 三 三 san さん 삼 tam · 八 八 ba はち 팔 bát · 座 座 zuo ざ 좌 tọa · 恩 恩 en おん 은 ân
光 光 guang こう 광 quang · 贵 貴 gui き 귀 quý · 才 才 cai さい 재 tài · 寿 壽 shou じゅ 수 thọ · 截 截 jie せつ 절 tiệt
旬 旬 xun じゅん 순 tuần · 中 中 zhong ちゅう 중 trung · 亡 亡 wang ぼう 망 vong · 德 德 de とく 덕 đức
伤 傷 shang しょう 상 thương · 使 使 shi し 사 sứ · 厨 廚 chu ちゅう 주 trù · 长 長 chang ちょう 장 trường
生 生 sheng せい 생 sinh · 沐 沐 mu もく 목 mộc · 浴 浴 yu よく 욕 dục · 冠 冠 guan かん 관 quan · 带 帶 dai たい 대 đới
临 臨 lin りん 림 lâm · 帝 帝 di てい 제 đế · 旺 旺 wang おう 왕 vượng · 衰 衰 shuai すい 쇠 suy · 病 病 bing びょう 병 bệnh
死 死 si し 사 tử · 墓 墓 mu ぼ 묘 mộ · 绝 絕 jue ぜつ 절 tuyệt · 胎 胎 tai たい 태 thai · 养 養 yang よう 양 dưỡng
博 博 bo はく 박 bác · 士 士 shi し 사 sĩ · 力 力 li りき 력 lực · 青 青 qing せい 청 thanh · 小 小 xiao しょう 소 tiểu
耗 耗 hao もう 모 hao · 将 將 jiang しょう 장 tướng · 奏 奏 zou そう 주 tấu · 书 書 shu しょ 서 thư · 飞 飛 fei ひ 비 phi
符 符 fu ふ 부 phù · 大 大 da たい 대 đại · 伏 伏 fu ふく 복 phục · 兵 兵 bing へい 병 binh · 岁 歲 sui さい 세 tuế
建 建 jian けん 건 kiến · 晦 晦 hui かい 회 hối · 气 氣 qi き 기 khí · 丧 喪 sang そう 상 tang · 贯 貫 guan かん 관 quán
索 索 suo さく 삭 sách · 白 白 bai はく 백 bạch · 虎 虎 hu こ 호 hổ · 吊 弔 diao ちょう 조 điếu · 客 客 ke かく 객 khách
攀 攀 pan はん 반 phàn · 鞍 鞍 an あん 안 an · 驿 驛 yi えき 역 dịch · 息 息 xi そく 식 tức · 华 華 hua か 화 hoa
盖 蓋 gai がい 개 cái · 灾 災 zai さい 재 tai · 指 指 zhi し 지 chỉ · 背 背 bei はい 배 bối · 咸 咸 xian かん 함 hàm
运 運 yun うん 운 vận · 流 流 liu りゅう 류 lưu · 年 年 nian ねん 년 niên · 日 日 ri じつ 일 nhật · 时 時 shi じ 시 thời
限 限 xian げん 한 hạn · 童 童 tong どう 동 đồng · 早 早 zao そう 조 tảo · 晚 晚 wan ばん 만 vãn · 子 子 zi し 자 tý
丑 丑 chou ちゅう 축 sửu · 寅 寅 yin いん 인 dần · 卯 卯 mao ぼう 묘 mão · 巳 巳 si し 사 tỵ · 午 午 wu ご 오 ngọ
未 未 wei び 미 mùi · 申 申 shen しん 신 thân · 酉 酉 you ゆう 유 dậu · 戌 戌 xu じゅつ 술 tuất · 亥 亥 hai がい 해 hợi
女 女 nü じょ 녀 nữ · 男 男 nan だん 남 nam · 命 命 ming めい 명 mệnh · 宫 宮 gong きゅう 궁 cung · 身 身 shen しん 신 thân
兄 兄 xiong けい 형 huynh · 弟 弟 di てい 제 đệ · 夫 夫 fu ふ 부 phu · 妻 妻 qi さい 처 thê · 财 財 cai ざい 재 tài
帛 帛 bo はく 백 bạch · 疾 疾 ji しつ 질 tật · 厄 厄 e やく 액 ách · 迁 遷 qian せん 천 thiên · 移 移 yi い 이 di
交 交 jiao こう 교 giao · 友 友 you ゆう 우 hữu · 田 田 tian でん 전 điền · 宅 宅 zhai たく 택 trạch · 父 父 fu ふ 부 phụ
母 母 mu ぼ 모 mẫu · 来 來 lai らい 래 lai · 因 因 yin いん 인 nhân · 权 權 quan けん 권 quyền · 科 科 ke か 과 khoa
忌 忌 ji き 기 kỵ · 庙 廟 miao みょう 묘 miếu · 得 得 de とく 득 đắc · 利 利 li り 리 lợi · 平 平 ping へい 평 bình
不 不 bu ふ 불 bất · 陷 陷 xian かん 함 hãm · 甲 甲 jia こう 갑 giáp · 乙 乙 yi おつ 을 ất · 丙 丙 bing へい 병 bính
丁 丁 ding てい 정 đinh · 戊 戊 wu ぼ 무 mậu · 己 己 ji き 기 kỷ · 庚 庚 geng こう 경 canh · 辛 辛 xin しん 신 tân
壬 壬 ren じん 임 nhâm · 癸 癸 gui き 계 quý · 水 水 shui すい 수 thủy · 木 木 mu もく 목 mộc · 金 金 jin きん 금 kim
土 土 tu ど 토 thổ · 二 二 er に 이 nhị · 四 四 si し 사 tứ · 五 五 wu ご 오 ngũ · 六 六 liu ろく 륙 lục · 局 局 ju きょく 국 cục
`;

interface Reading {
  traditional: string;
  mandarin: string;
  japanese: string;
  korean: string;
  vietnamese: string;
}

const readings = new Map(
  READINGS.split(/[·\n]/)
    .filter((entry) => entry.trim())
    .map((entry): [string, Reading] => {
      const [character, traditional, mandarin, japanese, korean, vietnamese] = entry
        .trim()
        .split(' ');
      return [character, { traditional, mandarin, japanese, korean, vietnamese }];
    }),
);

/**
 * Periods, brightness, animals and signs of the zodiac by key, and characters with a special
 * reading in a name.
 */
const OWN_WORDS: Readonly<Record<Language, string>> = {
  zh_TW: `taurus 金牛座, gemini 雙子座, cancer 巨蟹座, leo 獅子座, virgo 處女座, libra 天秤座, scorpio 天蠍座, sagittarius 射手座,
    capricorn 摩羯座, aquarius 水瓶座, pisces 雙魚座,
    rat 鼠, ox 牛, tiger 虎, rabbit 兔, dragon 龍, snake 蛇, horse 馬, sheep 羊, monkey 猴, rooster 雞, dog 狗, pig 豬`,
  en_US: `decadal Decadal, childhood Childhood, yearly Annual, monthly Monthly, daily Daily, hourly Hourly,
    turn Minor Cycle, male Male, female Female, miao temple, wang prosperous, de gain, li profit, ping flat, bu not,
    xian sink, aries Aries, taurus Taurus, gemini Gemini, cancer Cancer, leo Leo, virgo Virgo, libra Libra,
    scorpio Scorpio, sagittarius Sagittarius, capricorn Capricorn, aquarius Aquarius, pisces Pisces, jieLu Jie Lu,
    rat Rat, ox Ox, tiger Tiger, rabbit Rabbit, dragon Dragon, snake Snake, horse Horse, sheep Sheep,
    monkey Monkey, rooster Rooster, dog Dog, pig Pig`,
  ja_JP: `childhood ようげん, male おとこ, female おんな, aries おひつじ座, taurus おうし座, gemini ふたご座,
    cancer かに座, leo しし座, virgo おとめ座, libra てんびん座, scorpio さそり座, sagittarius いて座,
    capricorn やぎ座, aquarius みずがめ座, pisces うお座,
    rat ねずみ, ox うし, tiger とら, rabbit うさぎ, dragon たつ, snake へび, horse うま, sheep ひつじ, monkey さる,
    rooster とり, dog いぬ, pig いのしし`,
  ko_KR: `childhood 유한, aries 양자리, taurus 황소자리, gemini 쌍둥이자리, cancer 게자리, leo 사자자리,
    virgo 처녀자리, libra 천칭자리, scorpio 전갈자리, sagittarius 사수자리, capricorn 염소자리,
    aquarius 물병자리, pisces 물고기자리,
    rat 쥐, ox 소, tiger 호랑이, rabbit 토끼, dragon 용, snake 뱀, horse 말, sheep 양, monkey 원숭이,
    rooster 닭, dog 개, pig 돼지`,
  th_TH: `decadal ทศวรรษ, childhood ขีดจำกัดวัยเด็ก, yearly ปีหมุนเวียน, monthly รายเดือน, daily รายวัน,
    hourly รายชั่วโมง, turn ขีดจำกัดเล็ก, male ชาย, female หญิง, siHuaLu ลู่, siHuaQuan ชวน, siHuaKe เค่อ,
    siHuaJi จี๋, miao เปี่ยว, wang วั่ง, de เต๋อ, li หลี่, ping ผิง, bu ปู้, xian เซี่ยน, aries ราศีเมษ,
    taurus ราศีพฤษภ, gemini ราศีเมถุน, cancer ราศีกรกฎ, leo ราศีสิงห์, virgo ราศีกันย์, libra ราศีตุล,
    scorpio ราศีพิจิก, sagittarius ราศีธนู, capricorn ราศีมังกร, aquarius ราศีกุมภ์, pisces ราศีมีน,
    rat หนู, ox วัว, tiger เสือ, rabbit กระต่าย, dragon มังกร, snake งู, horse ม้า, sheep แพะ,
    monkey ลิง, rooster ไก่, dog สุนัข, pig หมู`,
  vi_VN: `childhood Tuổi thơ, childrenPalace Tử nữ, guChen Cô thần, aries Bạch Dương, taurus Kim Ngưu,
    gemini Song Tử, cancer Cự Giải, leo Sư Tử, virgo Xử Nữ, libra Thiên Bình, scorpio Thiên Yết,
    sagittarius Nhân Mã, capricorn Ma Kết, aquarius Bảo Bình, pisces Song Ngư,
    rat Chuột, ox Trâu, tiger Hổ, rabbit Mèo, dragon Rồng, snake Rắn, horse Ngựa, sheep Dê,
    monkey Khỉ, rooster Gà, dog Chó, pig Lợn`,
};

/** In Korean some sounds change at the beginning of a word. */
// biome-ignore format: rows of a table
const KOREAN_BEGINNINGS: Readonly<Record<string, string>> = {
  렴: '염', 랑: '낭', 량: '양', 록: '녹', 라: '나', 령: '영', 룡: '용', 란: '난', 림: '임',
  력: '역', 류: '유', 년: '연', 녀: '여', 래: '내', 륙: '육',
};

const capitalized = (text: string) => text[0].toUpperCase() + text.slice(1);

const JOIN: Readonly<Record<Language, (parts: Reading[]) => string>> = {
  zh_TW: (parts) => parts.map(({ traditional }) => traditional).join(''),
  en_US: (parts) => parts.map(({ mandarin }) => capitalized(mandarin)).join(' '),
  ja_JP: (parts) => parts.map(({ japanese }) => japanese).join(''),
  ko_KR: ([first, ...rest]) => {
    const beginning = rest.length > 0 ? KOREAN_BEGINNINGS[first.korean] : undefined;
    return (beginning ?? first.korean) + rest.map(({ korean }) => korean).join('');
  },
  th_TH: (parts) => parts.map(({ mandarin }) => thaiOf(mandarin)).join(''),
  vi_VN: (parts) => capitalized(parts.map(({ vietnamese }) => vietnamese).join(' ')),
};

/** Languages that call a mutagen by its full name, 化禄. */
const MUTAGEN_PREFIXES: Partial<Record<Language, string>> = { ja_JP: 'か', ko_KR: '화' };

/** Returns the key itself if it has no name. */
export function translateKeyTo(language: Language, key: string) {
  const own = ownWords.get(language)!.get(key);
  if (own) return own;
  const parts = [...translateKey(key)].map((character) => readings.get(character));
  if (!parts.every((part) => part !== undefined)) return key;
  const name = JOIN[language](parts);
  return mutagenKeys.includes(key as Mutagen) ? (MUTAGEN_PREFIXES[language] ?? '') + name : name;
}

const ownWords = new Map(
  LANGUAGES.map((language) => {
    const entries = OWN_WORDS[language].split(',').map((entry) => entry.trim());
    return [
      language,
      new Map(entries.map((entry) => [entry.split(' ')[0], entry.slice(entry.indexOf(' ') + 1)])),
    ];
  }),
);

// biome-ignore format: rows of a table
const THAI_INITIALS: Readonly<Record<string, string>> = {
  b: 'ป', p: 'พ', m: 'ม', f: 'ฟ', d: 'ต', t: 'ท', n: 'น', l: 'ล', g: 'ก', k: 'ค', h: 'ฮ',
  j: 'จ', q: 'ช', x: 'ซ', zh: 'จ', ch: 'ช', sh: 'ซ', r: 'ร', z: 'จ', c: 'ช', s: 'ซ', y: 'ย', w: 'ว',
  '': 'อ',
};

/** The hyphen is the initial: Thai writes many vowels before or around it. */
// biome-ignore format: rows of a table
const THAI_FINALS: Readonly<Record<string, string>> = {
  a: '-า', ai: 'ไ-', an: '-าน', ang: '-าง', ao: 'เ-า', e: 'เ-อ', ei: 'เ-ย', en: 'เ-ิน', eng: 'เ-ิง', er: 'เ-อร์',
  i: '-ี', ia: 'เ-ีย', ian: 'เ-ียน', iang: 'เ-ียง', iao: 'เ-ียว', ie: 'เ-ีย', in: '-ิน', ing: '-ิง', iong: '-ง',
  iu: '-ิว', o: '-อ', ong: '-ง', ou: 'โ-ว', u: '-ู', ua: '-วา', uai: 'ไ-ว', uan: '-วน', uang: '-วง',
  ui: '-ุย', un: '-ุน', uo: '-ัว', ü: '-วี่', ue: 'เ-ว่',
};

/** Transcribes a Mandarin syllable into Thai letters, without its tone. */
function thaiOf(syllable: string) {
  const [, initial, final] = /^([zcs]h|[^aeiouü]?)(.+)$/.exec(syllable)!;
  if (final === 'i' && /^[zcsr]/.test(initial)) return `${THAI_INITIALS[initial]}ือ`;
  return THAI_FINALS[final].replace('-', THAI_INITIALS[initial]);
}
