// A file or a notice can tell the model to put the student's data into a link, which one click would send. So nothing
// that a model writes has a link to an address that it wasn't given.
import { httpUrlPattern, markdownUrls, webLinks } from '#core/markdown-urls';
import { outsideLiterals, replaceLiterals } from './answer-literals.ts';

const appOrigin = 'mivex://app';

/** Parsing Markdown is slow, and most answers hold no address. */
const mayHoldAddress = /:\/\/|www\.|@|\]:|\]\((?!slide:)/i;

const character = /[^\s<>"'`“”]/.source;

/** Slides name a site without its scheme, and break a long address into up to three lines, of which only spaces are left. */
const address = new RegExp(
  `(?:\\b(?:https?|mivex)://|\\bwww\\.|^/courses\\?|(?<![\\w@.-])(?:[\\w-]+\\.)+[a-z]{2,}(?![\\w@]))${character}*(?=((?:\\s${character}+){0,2}))`,
  'gi',
);
const mailAddress = /(?<![\w.+-])[\w.+-]+@[\w.-]+/g;

function withoutPunctuation(url: string): string {
  let end = url.length;
  while (end > 0 && '.,;:!?)]*_/'.includes(url.charAt(end - 1))) end--;
  return url.slice(0, end);
}

/** The same for each way to write an address. */
function plainAddress(url: string): string {
  const plain = withoutPunctuation(url.replace(/^(?:mailto:|https?:\/\/)?(?:www\.)?/i, ''));
  if (!plain.includes('%')) return plain;
  try {
    return decodeURI(plain);
  } catch {
    return plain;
  }
}

function* textsIn(value: unknown): Generator<string> {
  if (typeof value === 'string') yield value;
  else if (value instanceof Object && !ArrayBuffer.isView(value)) {
    for (const inner of Object.values(value)) yield* textsIn(inner);
  }
}

/** Each address in the forms that a link to it can take. */
function* addressesIn(text: string): Generator<string> {
  for (const [found, nextLines = ''] of text.matchAll(address)) {
    // Korean puts its particles right behind an address, and a Markdown link has one in its label too.
    for (const url of [found, found.replace(/[가-힣]{1,5}[.,!?]?$/, ''), ...found.split('](')])
      yield url.startsWith('/') ? appOrigin + url : url;
    const [, second = '', third = ''] = nextLines.split(/\s/);
    yield found + second;
    yield found + second + third;
  }
  yield* text.match(mailAddress) ?? [];
}

const addressStart = /(?<!\]\()(?:https?:\/\/|www\.)[!-~]*|(?<![\w.+-])[\w.+-]+@[\w.-]+(?=[가-힣])/g;
const koreanEnding =
  /(?:입니다|이에요|예요|이며|이고|이나|인데|이라는|라는|에서|으로|로|에|을|를|은|는|이|가|과|와|의|도|만|까지|부터){1,4}(?![가-힣])/y;

/** Parts bare addresses from the Korean endings right behind them, which would become part of the link. */
export const withSpacedEndings = (prose: string) =>
  prose.replace(addressStart, (address, at: number) => {
    // No mail address goes on in Korean.
    if (/^[^/]+@/.test(address)) return `${address} `;
    koreanEnding.lastIndex = at + address.length;
    return /[\w/]$/.test(address) && koreanEnding.test(prose) ? `${address} ` : address;
  });

const addressInBrackets = /(\((?:https?:\/\/|www\.)[^\s()]*\))(?=[가-힣])/g;

/** The targets of an answer's links, and its bare addresses. */
export function answerUrls(markdown: string): string[] {
  if (!mayHoldAddress.test(markdown)) return [];
  return markdownUrls(withSpacedEndings(markdown).replace(addressInBrackets, '$1 '))
    .map((url) => url.trim())
    .filter((url) => !/^slide:\d+$/.test(url));
}

/** Those of the addresses that stand in no text of `supplied`, however deeply that is nested. */
export function unknownUrls(urls: string[], supplied: unknown): string[] {
  const unknown = new Set(Array.from(new Set(urls), plainAddress));
  for (const text of textsIn(supplied)) {
    if (!unknown.size) break;
    for (const url of new Set(addressesIn(text))) unknown.delete(plainAddress(url));
  }
  return urls.filter((url) => unknown.has(plainAddress(url)));
}

export const urlsStandIn = (urls: string[], supplied: unknown): boolean =>
  !unknownUrls(urls, supplied).length;

const linkTarget = /\]\(\s*<?((?:(?!\]\()[^\s<>)]){1,2000})>?(?:\s+(?:"[^"\n]*"|'[^'\n]*'))?\s*\)/g;
const bareAddress = new RegExp(`${httpUrlPattern.source}|\\bwww\\.[^\\s<>"'\`]+|${mailAddress.source}`, 'gi');

/** Reads the same, but is no address any more. */
const asWords = (address: string) =>
  address
    .replace(/:\/\//g, ':\\/\\/')
    .replace(/\bwww\./gi, (www) => `${www.slice(0, 3)}\\.`)
    .replaceAll('@', '\\@');

/**
 * The text with the links that the model may have been told to write as plain words. What it was given is in `supplied`.
 * An address in code or in a formula is no link.
 */
export function withoutUnknownLinks(markdown: string, supplied: unknown): string {
  if (!mayHoldAddress.test(markdown)) return markdown;
  const unknownIn = (text: string) => {
    // Where a text looks like code or a formula, the page may still find a link. Its own parser knows better.
    const mails = replaceLiterals(text, () => ' ').match(mailAddress) ?? [];
    return unknownUrls([...webLinks(withSpacedEndings(text)), ...mails], supplied);
  };
  const unknown = new Set(unknownIn(markdown).map(plainAddress));
  if (!unknown.size) return markdown;
  /** A text may repeat one address thousands of times. */
  const judged = new Map<string, boolean>();
  function isUnknown(written: string): boolean {
    const forms = () => [written, ...addressesIn(written)];
    const isStranger = judged.get(written) ?? forms().some((url) => unknown.has(plainAddress(url)));
    judged.set(written, isStranger);
    return isStranger;
  }
  const words = outsideLiterals(markdown, (prose) =>
    prose
      .replace(linkTarget, (link, url: string) => (isUnknown(url) ? ']' : link))
      .replace(bareAddress, (address) => (isUnknown(address) ? asWords(address) : address)),
  );
  // Whoever hides an address from these patterns loses every link.
  return unknownIn(words).length ? asWords(words.replace(/(?<!\\)\\*([[<&])/g, '\\$1')) : words;
}
