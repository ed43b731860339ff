import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { appGuide } from '#core/prompts/app-guide';
import * as m from './index.ts';
import { type Locale, text } from './text.ts';

type AnyText = (inputs: undefined, options: { locale: Locale }) => string;

const texts = Object.entries(m as unknown as Record<string, AnyText>).map(([key, say]) => ({
  key,
  en: say(undefined, { locale: 'en' }),
  ko: say(undefined, { locale: 'ko' }),
}));

/** Every text as it stands in the code, in whatever folder. */
function writtenTexts() {
  const string = /'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"/.source;
  const written = new RegExp(`\\btext\\(\\s*(${string}),\\s*(${string})`, 'g');
  return ['messages', 'src', 'ui'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((file) => /\.tsx?$/.test(file) && !/\.test\./.test(file))
      .map((file) => join(folder, file))
      .flatMap((path) =>
        [...readFileSync(path, 'utf8').matchAll(written)].map(([, en = '', ko = '']) => ({ path, en, ko })),
      ),
  );
}

test('every text is there in English and in Korean', () => {
  const hasWords = (template: string) => /[a-z]{4}/i.test(template.replace(/\{\w+\}/g, ''));
  const isTranslated = ({ en, ko }: { en: string; ko: string }) =>
    en && ko && (!hasWords(ko) || /[가-힣]/.test(ko));
  expect(texts.filter((each) => !isTranslated(each))).toMatchObject([{ key: 'language_en' }]);
  expect(writtenTexts().filter((each) => !isTranslated(each))).toMatchObject([{ en: "'English'" }]);
});

test('no text is written twice: one that several places show stands in common.ts', () => {
  const places = new Map<string, string[]>();
  for (const { path, en, ko } of writtenTexts()) {
    const words = `${en} ${ko}`.toLowerCase();
    places.set(words, [...(places.get(words) ?? []), path]);
  }
  expect(places.size).toBeGreaterThan(500);
  expect([...places].filter(([, paths]) => paths.length > 1)).toEqual([]);
});

test('models are told the names of screens and buttons as they stand there', () => {
  const named = [...appGuide.matchAll(/"?((?:AI |My |Save as |Deck |Select PDF )?\w+)"? \((.*?)\)/g)];
  expect(named.length).toBeGreaterThan(12);
  const written = new Set(writtenTexts().map(({ en, ko }) => `${en} ${ko}`));
  expect(named.filter(([, en, ko]) => !written.has(`'${en}' '${ko}'`))).toEqual([]);
});

test('inputs are put in as they are, and a missing one is a type error', () => {
  expect(m.library_no_match({ query: '$& {query}' })).toBe('No files match “$& {query}”.');
  // @ts-expect-error: no inputs
  m.library_no_match();
  // @ts-expect-error: another input
  m.library_no_match({ search: 'heap' });
  // @ts-expect-error: the Korean text leaves the input out
  text('{count} cards', '카드');
});

test('a bundle carries only the texts that it uses', async () => {
  const root = mkdtempSync(join(tmpdir(), 'mivex-texts-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const input = join(root, 'screen.js');
  const catalogue = fileURLToPath(new URL('index.ts', import.meta.url));
  writeFileSync(input, `import * as m from ${JSON.stringify(catalogue)}; alert(m.err_generic());`);

  const bundle = await build({
    root,
    configFile: false,
    logLevel: 'silent',
    build: { write: false, rolldownOptions: { input } },
  });
  const code = 'output' in bundle ? bundle.output[0].code : '';
  const carried = texts.filter(({ ko }) => ko.length > 8 && code.includes(ko));
  expect(carried.map(({ key }) => key)).toEqual(['err_generic']);
});
