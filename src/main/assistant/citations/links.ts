// A notice can tell the model to put the student's data into a link. So no address is shown that the model wasn't given.
import { markdownUrls } from '#core/markdown-urls';
import { appOrigin } from '../../platform/port.ts';

/** Parsing Markdown is slow, and most answers hold no address. */
const mayHoldAddress = /:\/\/|www\.|@|\]:/i;

const address = /(?:\b(?:https?|mivex):\/\/|\bwww\.|^\/courses\?)[^\s<>"'`“”]+/gi;
const mailAddress = /(?<![\w.+-])[\w.+-]+@[\w.-]+/g;

function withoutPunctuation(url: string): string {
  let end = url.length;
  while (end > 0 && '.,;:!?)]*_'.includes(url.charAt(end - 1))) end--;
  return url.slice(0, end);
}

function* textsIn(value: unknown): Generator<string> {
  if (typeof value === 'string') yield value;
  else if (value instanceof Object && !ArrayBuffer.isView(value)) {
    for (const inner of Object.values(value)) yield* textsIn(inner);
  }
}

/** Each address in the forms that a link to it can take. */
function* addressesIn(text: string): Generator<string> {
  for (const found of text.match(address) ?? []) {
    // Korean puts its particles right behind an address, and a Markdown link has one in its label too.
    for (const url of [found, found.replace(/[가-힣]{1,5}[.,!?]?$/, ''), ...found.split('](')]) {
      if (url.startsWith('/')) yield appOrigin + url;
      else yield /^www\./i.test(url) ? `http://${url}` : url;
    }
  }
  for (const found of text.match(mailAddress) ?? []) yield `mailto:${found}`;
}

const koreanEnding =
  '(?:입니다|이에요|예요|이며|이고|이나|인데|이라는|라는|에서|으로|로|에|을|를|은|는|이|가|과|와|의|도|만|까지|부터)+(?![가-힣])';
const addressWithEnding = new RegExp(
  String.raw`(?<!\]\()((?:https?://|www\.)[!-~]*[\w/])(?=${koreanEnding})`,
  'g',
);

/** Parts bare addresses from the Korean endings right behind them, which would become part of the link. */
export const withSpacedEndings = (prose: string) => prose.replace(addressWithEnding, '$1 ');

const addressInBrackets = /(\((?:https?:\/\/|www\.)[^\s()]*\))(?=[가-힣])/g;

/** The targets of an answer's links, and its bare addresses. */
export function answerUrls(markdown: string): string[] {
  if (!mayHoldAddress.test(markdown)) return [];
  const prose = withSpacedEndings(markdown).replace(addressInBrackets, '$1 ');
  // With a space inside each "<" and ">" nothing is HTML, whose addresses would go unseen.
  return [prose, prose.replaceAll('<', '< ').replaceAll('>', ' >')]
    .flatMap(markdownUrls)
    .map((url) => url.trim())
    .filter((url) => !/^slide:\d+$/.test(url));
}

/** Whether each of the addresses stands in some text of `supplied`, however deeply that is nested. */
export function urlsStandIn(urls: string[], supplied: unknown): boolean {
  const unknown = new Set(urls.map(withoutPunctuation));
  for (const text of textsIn(supplied)) {
    if (!unknown.size) break;
    for (const url of addressesIn(text)) unknown.delete(withoutPunctuation(url));
  }
  return !unknown.size;
}
