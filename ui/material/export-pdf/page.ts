import { getLocale } from '#messages/text';
import type { StudyPdfLayout } from './article.ts';

export const papers = {
  portrait: { orientation: 'portrait', margin: '42pt 42pt 54pt' },
  'landscape-three-column': { orientation: 'landscape', margin: '30pt 42pt 38pt' },
} as const;

/**
 * The paper, and the article back in its place: in the window it lay beside the screen.
 * Hidden until it is printed, it is laid out once, and not also for a screen and for each font that arrives.
 */
const printRules = ({ orientation, margin }: (typeof papers)[StudyPdfLayout]) => `
  @page { size: A4 ${orientation}; margin: ${margin} }
  @media screen { body { display: none } }
  html, body { margin: 0 !important; background: #ffffff !important; color-scheme: light !important }
  *, *::before, *::after { print-color-adjust: exact }
  article[aria-hidden="true"] { position: static !important; width: auto !important }`;

const unquoted = (family: string) => family.replaceAll('"', '');

/** Leaves out the fonts that the article doesn't use: the printing page would load them all. */
function appRules(): string {
  const used = [...document.fonts].filter(({ status }) => status !== 'unloaded');
  const families = new Set(used.map(({ family }) => unquoted(family)));
  const isNeeded = (rule: CSSRule) =>
    !(rule instanceof CSSFontFaceRule) || families.has(unquoted(rule.style.getPropertyValue('font-family')));
  const rules = [...document.styleSheets].flatMap((sheet) => [...sheet.cssRules]).filter(isNeeded);
  return rules.map((rule) => rule.cssText).join('\n');
}

/** A page that stands on its own. The fonts' addresses start at the root, so they hold wherever it is served. */
export function buildStudyPdfHtml(article: HTMLElement, layout: StudyPdfLayout): string {
  const page = document.implementation.createHTMLDocument(article.querySelector('h1')?.textContent);
  const charset = page.createElement('meta');
  charset.setAttribute('charset', 'utf-8');
  page.head.prepend(charset);
  for (const rules of [appRules(), printRules(papers[layout])])
    page.head.appendChild(page.createElement('style')).textContent = rules;
  return `<!doctype html><html lang="${getLocale()}">${page.head.outerHTML}<body>${article.outerHTML}</body></html>`;
}
