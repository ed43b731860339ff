/** A part of a formula, by its places in the text. */
export interface Element {
  name: string;
  /** Where it begins and ends, and where what it holds does. */
  start: number;
  from: number;
  to: number;
  end: number;
  children: Element[];
  /** Beside each other. */
  letters: number;
  /** LibreOffice would drop something in it. */
  isLossy: boolean;
}

/** The parts of these stand above each other, with some room around them. */
const STACKS = /^m:(?:f|eqArr|m)$/;
const TAGS = /<(\/?)(m:\w+|w:object|w:br)\b[^<>]*?(\/?)>/g;

/** A blank is a third as wide as a letter. */
const widthOf = (text: string) => text.length - (text.match(/\s/g)?.length ?? 0) * (2 / 3);

/** Reads each tag once, however deep it lies. */
export function parse(xml: string): Element {
  const create = (name: string, start: number, from: number): Element => {
    const end = xml.length;
    return { name, start, from, to: end, end, children: [], letters: 0, isLossy: name.startsWith('w:') };
  };
  const root = create('', 0, 0);
  const open = [root];
  for (const { index, 0: tag, 1: closing, 2: name = '', 3: empty } of xml.matchAll(TAGS)) {
    const after = index + tag.length;
    if (!closing) {
      const element = create(name, index, after);
      open.at(-1)?.children.push(element);
      open.push(element);
    }
    const [parent, element] = open.slice(-2);
    if (!parent || !element || !(closing || empty)) continue;
    open.pop();
    element.to = closing ? index : after;
    element.end = after;
    if (element.name === 'm:t') element.letters = widthOf(xml.slice(element.from, element.to));
    parent.letters = STACKS.test(parent.name)
      ? Math.max(parent.letters, element.letters + 1)
      : parent.letters + element.letters;
    parent.isLossy ||= element.isLossy;
  }
  return root;
}

export const markupOf = ({ start, end }: Element, xml: string) => xml.slice(start, end);

export const isSettings = ({ name }: Element) => name.endsWith('Pr');

/** How a part of this kind looks, by the name of the setting. An empty text means that it shows nothing there. */
export function settingOf({ name, children }: Element, setting: string, xml: string): string | undefined {
  const settings = children.find((child) => child.name === `${name}Pr`)?.children ?? [];
  const found = settings.find((each) => each.name === setting);
  return found && (/m:val="([^"]*)"/.exec(xml.slice(found.start, found.from))?.[1] ?? '');
}

/** Something else in the place of some markup. */
export interface Edit {
  from: number;
  to: number;
  by: string;
}

/** None of the edits may reach into another. */
export function edited(xml: string, edits: Edit[], { start, end } = { start: 0, end: xml.length }): string {
  let [written, done] = ['', start];
  for (const { from, to, by } of edits.toSorted((one, other) => one.from - other.from)) {
    written += xml.slice(done, from) + by;
    done = to;
  }
  return written + xml.slice(done, end);
}

export const replaced = (elements: Element[], by: string): Edit[] =>
  elements.map(({ start, end }) => ({ from: start, to: end, by }));

/** Leaves out parts of one kind. */
export function without(prefix: string, element: Element, xml: string): string {
  const parts = element.children.filter(({ name }) => name.startsWith(prefix));
  return edited(xml, replaced(parts, ''), element);
}

export const letters = (text: string) => text && `<m:r><m:t>${text}</m:t></m:r>`;

/** How the parts of a fraction stand on one line. */
const SIGNS: Record<string, [before: string, after: string]> = { 'm:num': ['(', ')/'], 'm:den': ['(', ')'] };

export function signsAround(element: Element, xml: string): [before: string, after: string] {
  const signOf = (setting: string, usual: string) => settingOf(element, setting, xml) ?? usual;
  if (element.name === 'm:nary') return [signOf('m:chr', '∫'), ''];
  return element.name === 'm:d'
    ? [signOf('m:begChr', '('), signOf('m:endChr', ')')]
    : (SIGNS[element.name] ?? ['', '']);
}
