// Subsets the application's fonts to the characters of its own texts: one file for those of its
// screens and of names, one for the terms of its charts. All other characters that users write come
// from the full fonts, in small chunks.
//
// Run it again when screens or chart methods have new texts:
//   npx tsx scripts/generate/fonts/make_fonts.ts
// Requires a Debian-like system, and:
//   apt-get install python3-fonttools python3-brotli
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const FONTS = [
  ['NotoSerifCJK-Bold', 'title'],
  ['NotoSansCJK-Regular', 'regular'],
  ['NotoSansCJK-Bold', 'bold'],
];
const SIMPLIFIED_CHINESE = '2'; // its index in each font collection
const LATIN = Array.from({ length: 94 }, (_, i) => String.fromCharCode(33 + i)).join('');
const MARKS = ' ·•—…“”‘’、。〈〉《》「」『』【】！（），－：；？～°′″→×';

const sources = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|\/data\//.test(file))
  .map((file) => join('src', file));
const screens = sources.filter((file) => file.endsWith('.tsx') && !file.includes('agreement'));
const basics = sources.filter((file) =>
  /calendar_core\/core|people|date_picker|charts\/((components|forms|casting|chart_page|records)\/|\w+\.ts)/.test(
    file,
  ),
);

/**
 * Titles whose font is small enough to inline in the styles: a new user doesn't see it change.
 * Others use the whole font.
 */
const FIRST_TITLES = '隐私保护提示登录密码登录你好欢迎登录Lumivar,探索命理之奥秘';

/** The screens that a new user sees before signing in. */
const firstScreens = sources.filter((file) =>
  /shell\/privacy_dialog|account\/(login|password_login|sms_login|code_request|form_)/.test(file),
);
const FIRST_BOLD =
  '我们可能收集的信息包括：使用这些信息的目的：不同意并退出重新查看获取验证码0123456789秒后重试立即登录忘记密码';

const mainCharacters = new Set([
  ...LATIN,
  ...MARKS,
  ...readFileSync('scripts/generate/fonts/name_characters.txt', 'utf8').replace(/\s/g, ''),
  ...screens.flatMap(charactersIn),
  ...charactersIn('src/charts/casting/data/guaci.json'), // the home page shows a judgment every day
  ...basics.flatMap(termsIn),
]);
const otherCharacters = new Set(
  sources.flatMap(termsIn).filter((character) => !mainCharacters.has(character)),
);

const workFolder = mkdtempSync(join(tmpdir(), 'fonts-'));
execFileSync('apt-get', ['download', 'fonts-noto-cjk'], { cwd: workFolder, stdio: 'ignore' });
execFileSync('dpkg', ['-x', readdirSync(workFolder)[0], '.'], { cwd: workFolder });
writeSubset(FONTS[0][0], 'title_start', new Set(FIRST_TITLES));
writeSubset(
  FONTS[1][0],
  'regular_start',
  new Set([...LATIN, ...MARKS, ...firstScreens.flatMap(charactersIn)]),
);
writeSubset(FONTS[2][0], 'bold_start', new Set(FIRST_BOLD));
for (const [font, name] of FONTS) {
  writeSubset(font, name, mainCharacters);
  writeSubset(font, `${name}_terms`, otherCharacters);
}
rmSync(workFolder, { recursive: true });

function charactersIn(file: string): string[] {
  return readFileSync(file, 'utf8').match(/[\u3400-\u9fff〇]/g) ?? [];
}

/**
 * Returns the characters of terms that stand alone in a file. Text within sentences is never used
 * as a title.
 */
function termsIn(file: string): string[] {
  return [
    ...readFileSync(file, 'utf8').matchAll(/(?<=['`\s>:])[\u4e00-\u9fff〇]{1,6}(?=['`\s<:])/g),
  ].flatMap(([term]) => [...term]);
}

function writeSubset(font: string, name: string, characters: Set<string>) {
  const list = join(workFolder, 'characters');
  writeFileSync(list, [...characters].join(''));
  execFileSync('/usr/bin/python3', [
    '-m',
    'fontTools.subset',
    join(workFolder, `usr/share/fonts/opentype/noto/${font}.ttc`),
    `--font-number=${SIMPLIFIED_CHINESE}`,
    `--text-file=${list}`,
    `--output-file=src/app/fonts/${name}.woff2`,
    '--flavor=woff2',
    '--layout-features=kern',
    '--no-hinting',
    '--desubroutinize',
  ]);
  console.log(name, characters.size, 'characters');
}
