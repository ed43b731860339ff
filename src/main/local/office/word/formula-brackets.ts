import {
  type Edit,
  type Element,
  edited,
  isSettings,
  letters,
  parse,
  settingOf,
  signsAround,
} from './formula-tree.ts';

/** What these hold is no higher than a line of text. */
const LOW = /^(?:m:(?:r|t|e|d|sSub|sSup|sSubSup|sub|sup|func|fName|box))?$/;
/** As a letter, a bar doesn't tell on which side it stands. */
const PLAIN = /^[^|‖]?$/;

/** LibreOffice 7.4 stretches brackets even around single letters, until they look like bars. Those become letters. */
export function withPlainBrackets(xml: string): string {
  const signs: Edit[] = [];
  function isLow(element: Element): boolean {
    if (isSettings(element)) return true;
    const { name, start, end, children } = element;
    if (!children.map(isLow).every(Boolean) || !LOW.test(name)) return false;
    const [before, after] = signsAround(element, xml);
    if (name !== 'm:d' || !PLAIN.test(before) || !PLAIN.test(after)) return true;
    const between = settingOf(element, 'm:sepChr', xml) ?? '|';
    const parts = children.filter((child) => child.name === 'm:e');
    let from = start;
    for (const [index, part] of parts.entries()) {
      signs.push({ from, to: part.from, by: letters(index ? between : before) });
      from = part.to;
    }
    signs.push({ from, to: end, by: letters(after) });
    return true;
  }
  isLow(parse(xml));
  return edited(xml, signs);
}
