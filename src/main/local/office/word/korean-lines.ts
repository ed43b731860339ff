import { atParagraphs, atRuns, withLook } from './markup.ts';

/** Whether lines end only between words; nothing where the settings leave it open. */
function keepsWords(settings: string): boolean | undefined {
  const [found, value = ''] = /<w:wordWrap(?: w:val="(\w*)")?\/>/.exec(settings) ?? [];
  return found ? !/^(?:0|false|off)$/.test(value) : undefined;
}

/** By the names of styles. A paragraph without one has the usual style, which may be called anything. */
export type WordRules = Map<string | undefined, boolean>;

export function wordRules(styles: string): WordRules {
  const rules: WordRules = new Map();
  for (const style of styles.split('<w:style ').slice(1)) {
    const nameIn = (pattern: RegExp) => pattern.exec(style)?.[1];
    const rule = keepsWords(style) ?? rules.get(nameIn(/<w:basedOn w:val="([^"]*)"/)) ?? true;
    rules.set(nameIn(/w:styleId="([^"]*)"/), rule);
    if (/^[^<>]*w:type="paragraph"[^<>]*w:default="1"/.test(style)) rules.set(undefined, rule);
  }
  return rules;
}

const koreanLetters = /(<w:lang [^<>]*)w:eastAsia="ko-KR"/g;
const inAnyLanguage = (xml: string) => xml.replace(koreanLetters, '$1w:eastAsia="en-US"');

/**
 * Korean Word ends lines within words, unless a paragraph or its style says otherwise. LibreOffice 7.4 does so only where
 * the language of Korean letters isn't an Asian one.
 */
export function endLinesInWords(xml: string, rules: WordRules): string {
  if (rules.get(undefined) !== false) return xml;
  const [start = '', ...paragraphs] = xml.split(atParagraphs);
  const changed = paragraphs.map((paragraph) => {
    const [settings = '', ...runs] = paragraph.split(atRuns);
    const style = /<w:pStyle w:val="([^"]*)"/.exec(settings)?.[1];
    if (!(keepsWords(settings) ?? rules.get(style))) return inAnyLanguage(paragraph);
    return settings + runs.map((run) => withLook(run, '<w:lang w:eastAsia="ko-KR"/>')).join('');
  });
  return inAnyLanguage(start) + changed.join('');
}
