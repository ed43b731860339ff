import { all, child, escapeXml, first, markup } from '../xml.ts';
import { ACCENTS } from './accents.ts';
import { formulaText } from './text.ts';

/** Left over where they stand on more than letters. */
const NOT_DRAWN = ['acc', 'bar', 'groupChr', 'limLow', 'limUpp'];

function make(like: Element, name: string, content: (Node | string | undefined)[], value = '') {
  const element = like.ownerDocument.createElementNS(like.namespaceURI, `m:${name}`);
  if (value) element.setAttributeNS(like.namespaceURI, 'm:val', value);
  element.append(...content.filter((each) => each !== undefined));
  return element;
}

const settingOf = (element: Element, name: string) =>
  child(element, `${element.localName}Pr`, name)?.getAttribute('m:val');

/** Nothing unless it consists of letters only. */
function lettersOf(element: Element | undefined) {
  const runs = [...(element?.children ?? [])].filter(({ localName }) => localName !== 'ctrlPr');
  return runs.every(({ localName }) => localName === 'r')
    ? runs.map((run) => child(run, 't')?.textContent).join('')
    : '';
}

/** The renderer knows signs above another sign only where sums have their limits. */
function withLimit(operator: string, place: 'sub' | 'sup', limit: (Node | string)[], like: Element) {
  const settings = make(like, 'naryPr', [
    make(like, 'chr', [], operator),
    make(like, 'limLoc', [], 'undOvr'),
  ]);
  return operator
    ? [make(like, 'nary', [settings, make(like, place, limit), make(like, 'e', [])])]
    : undefined;
}

function withMark(element: Element, mark: string) {
  // The letter's colour and size now come from its mark.
  const look = all(element, 'rPr').find(({ namespaceURI }) => namespaceURI !== element.namespaceURI);
  const run = make(element, 'r', [look, make(element, 't', [mark])]);
  return withLimit(lettersOf(child(element, 'e')), 'sup', [run], element);
}

const withLimitOf = (element: Element, place: 'sub' | 'sup') =>
  withLimit(lettersOf(child(element, 'e')), place, [...(child(element, 'lim')?.children ?? [])], element);

/** The same formula in terms that the renderer draws. */
const REWRITTEN: Record<string, (element: Element) => (Element | undefined)[] | undefined> = {
  acc(element) {
    const mark = settingOf(element, 'chr') ?? '\u0302';
    return withMark(element, ACCENTS[mark] ?? mark);
  },
  bar: (element) => (settingOf(element, 'pos') === 'top' ? withMark(element, '¯') : undefined),
  limLow: (element) => withLimitOf(element, 'sub'),
  limUpp: (element) => withLimitOf(element, 'sup'),
  eqArr: (element) => [
    make(
      element,
      'm',
      all(element, 'e')
        .filter(({ parentElement }) => parentElement === element)
        .map((line) => make(element, 'mr', [line])),
    ),
  ],
  sPre(element) {
    const [sub, sup] = [child(element, 'sub'), child(element, 'sup')];
    return [
      make(element, 'sSubSup', [make(element, 'e', []), sub, sup]),
      ...(child(element, 'e')?.children ?? []),
    ];
  },
  box: (element) => [...(child(element, 'e')?.children ?? [])],
  borderBox: (element) => [...(child(element, 'e')?.children ?? [])],
  phant: () => [],
};

/** The renderer drops a whole formula for one sign that it doesn't know. */
export function rewriteFormulas(root: Element): void {
  for (const formula of all(root, 'oMath')) {
    for (const element of all(formula, '*').reverse()) {
      const rewritten = REWRITTEN[element.localName]?.(element);
      if (rewritten) element.replaceWith(...rewritten.filter((each) => each !== undefined));
    }
    for (const text of all(formula, 't')) text.textContent = text.textContent?.replaceAll('&', '') ?? '';
    for (const style of all(formula, 'sty')) {
      if (style.getAttribute('m:val') === 'p') style.replaceWith(make(formula, 'nor', []));
    }
  }
  // What it can't draw even so is written on one line.
  for (const holder of all(root, 'm')) {
    const formula = holder.firstElementChild;
    if (!formula?.localName.startsWith('oMath')) continue;
    if (!NOT_DRAWN.some((name) => first(holder, name))) continue;
    holder.replaceWith(markup(holder, `<a:r><a:t>${escapeXml(formulaText(formula))}</a:t></a:r>`));
  }
}
