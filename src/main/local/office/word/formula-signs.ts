import { type Edit, type Element, edited, parse, settingOf } from './formula-tree.ts';

/** The large signs that LibreOffice 7.4 knows. In place of any other it shows "¿". */
const KNOWN = '∑∏∐∫∬∭∮∯∰';
const HAS_OTHER = /<m:chr m:val="[^"∑∏∐∫∬∭∮∯∰]"/;

/** Only tags are replaced, so the parts of the formula may hold others. */
function editsOf(element: Element, xml: string): Edit[] {
  const sign = element.name === 'm:nary' ? settingOf(element, 'm:chr', xml) : undefined;
  const [below, above, content] = ['m:sub', 'm:sup', 'm:e'].map((name) =>
    element.children.find((child) => child.name === name),
  );
  if (!sign || KNOWN.includes(sign) || !below || !above || !content) return [];
  const start = `<m:limUpp><m:e><m:limLow><m:e><m:r><m:t>${sign}</m:t></m:r></m:e><m:lim>`;
  return [
    { from: element.start, to: below.from, by: start },
    { from: below.to, to: above.from, by: '</m:lim></m:limLow></m:e><m:lim>' },
    { from: above.to, to: content.from, by: '</m:lim></m:limUpp>' },
    { from: content.to, to: element.end, by: '' },
  ];
}

/** Writes unions and the like as signs with limits, which LibreOffice can show. */
export function writeOtherSigns(xml: string): string {
  if (!HAS_OTHER.test(xml)) return xml;
  const edits: Edit[] = [];
  const waiting = [parse(xml)];
  for (let element = waiting.pop(); element; element = waiting.pop()) {
    edits.push(...editsOf(element, xml));
    for (const child of element.children) waiting.push(child);
  }
  return edited(xml, edits);
}
