// Many PDF readers make a link of whatever reads like an address, and one click then sends what stands in it. Mivex shows
// an address that the student wasn't given as text. With thin spaces in it, it is text for them too.
import MarkdownIt from 'markdown-it';
import { findLink } from '../../data/known-links.ts';

const labels = String.raw`(?<![\p{L}\d.-])(?:[\p{L}\d-]+\.)`;
/** Without a scheme, only what has room for somebody's words: "math.pi/2" stays as it is. */
const address = new RegExp(
  String.raw`(?:https?|ftp):\/\/[^\s<>]+|www\.[^\s<>]+|(?<![\w.+-])[\w.+-]+@(?:[\w-]+\.)+[a-z]{2,}(?!\w)` +
    String.raw`|${labels}+[a-z]{2,}[/?#][\w%=&?~/+.#-]{4,}|${labels}{2,}[a-z]{2,}(?![\w/?#@-]|\.\w)`,
  'giu',
);
/** What may as well be a name in code or of a file, or one divided by another: "np.linalg.norm", "all.sum/all.count". */
const isLikeName = (found: string) => /^(?!www\.)(?:[^/?#@]+|[\w.]+(?:[/?][\w.]*|#[\w-]*))$/i.test(found);
/** In code, "user.id?.name" is a field of a field, and a name may be divided by one of its kind or by a round number. */
function isNameInCode(found: string): boolean {
  if (/^www\.|\.(?:com|net|org)[/?]/i.test(found)) return false;
  if (/^[\w.]+(?:\?\.\w+)+$/.test(found)) return true;
  const [name = '', ...others] = found.split('/');
  const parts = name.split('.');
  function isLike(other: string): boolean {
    const [first, last] = /^\w+\.\w+$/.test(other) ? other.split('.') : [];
    return /^(?:\d{1,3}|10+)$/.test(other) || (!!first && (first === parts[0] || last === parts.at(-1)));
  }
  return !/[?#@]/.test(name) && others.every(isLike);
}
/** Knows how sites end, as the readers do: ".com", but not ".println". Those of textbooks end in ".example". */
const sites = new MarkdownIt().linkify.set({ fuzzyLink: true }).tlds('example', true);
/** There are new endings each year, but those of two letters are countries, and known. */
const hasNewEnding = (found: string) => /^[^/?#]*\.[a-z]{3,}[/?#]/i.test(found);
/** It leads to the student's own machine. */
const isLocal = (found: string) => /^\w+:\/\/(?:localhost|127\.[\d.]+)(?![\w.-])/i.test(found);

/** Before the slashes, the "@", and each dot of the site's name. */
const breaks = /(?<=:)(?=\/\/)|(?=@)|(?=\.)/g;

interface Found {
  address: string;
  start: number;
}

export const findAddresses = (text: string): Found[] =>
  Array.from(text.matchAll(address), ({ 0: found, index }) => ({ address: found, start: index })).filter(
    (one) => !isLocal(one.address),
  );

function breaksOf({ address, start }: Found): number[] {
  const [name = ''] = /^(?:\w+:\/\/)?[^/?#]*/.exec(address) ?? [];
  return Array.from(name.matchAll(breaks), ({ index }) => start + index);
}

interface Piece {
  node: Text;
  start: number;
}

const block = 'p, li, td, th, div, summary, h1, h2, h3, h4, h5, h6, [data-mivex-code-text]';

/** Marks such as bold may part an address, so it is looked for in the text of a whole paragraph. */
function textOf(article: HTMLElement): { text: string; pieces: Piece[] } {
  const pieces: Piece[] = [];
  let text = '';
  let last: Element | null | undefined;
  const nodes = document.createTreeWalker(article, NodeFilter.SHOW_TEXT);
  while (nodes.nextNode()) {
    const node = nodes.currentNode as Text;
    const own = node.parentElement?.closest(`a[href], ${block}`);
    if (own !== last) text += '\n';
    last = own;
    if (own?.matches('a')) continue; // the student was given it
    pieces.push({ node, start: text.length });
    text += node.data;
  }
  return { text, pieces };
}

/** Leaves out what stands in a text that the student was given, so that it can be copied. */
export async function breakUnknownAddresses(article: HTMLElement): Promise<void> {
  if (!findAddresses(article.textContent).length) return;
  const { text, pieces } = textOf(article);
  const pieceAt = (place: number) => pieces.findLast(({ start }) => start <= place);
  const isCode = (start: number) => pieceAt(start)?.node.parentElement?.closest('code, .katex') !== null;
  const found = findAddresses(text).filter(({ address, start }) => {
    if (!isCode(start)) return !isLikeName(address) || sites.test(address) || hasNewEnding(address);
    return !isNameInCode(address) && (!isLikeName(address) || sites.test(address));
  });
  const links = await Promise.all(found.map((one) => findLink(one.address)));
  const unknown = found.filter((_, index) => !links[index]);
  for (const place of unknown.flatMap(breaksOf).reverse()) {
    const piece = pieceAt(place);
    piece?.node.insertData(place - piece.start, '\u2009');
  }
}
