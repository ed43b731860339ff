import { type Edit, type Element, edited, parse } from './formula-tree.ts';

/** What each kind has to hold, in this order. Google leaves out what shows nothing, such as the degree of a square root. */
const PARTS: Record<string, string[]> = {
  'm:f': ['m:num', 'm:den'],
  'm:rad': ['m:deg', 'm:e'],
  'm:nary': ['m:sub', 'm:sup', 'm:e'],
  'm:sSub': ['m:e', 'm:sub'],
  'm:sSup': ['m:e', 'm:sup'],
  'm:sSubSup': ['m:e', 'm:sub', 'm:sup'],
  'm:sPre': ['m:sub', 'm:sup', 'm:e'],
  'm:func': ['m:fName', 'm:e'],
  'm:limLow': ['m:e', 'm:lim'],
  'm:limUpp': ['m:e', 'm:lim'],
};

const insert = (at: number, by: string): Edit => ({ from: at, to: at, by });

function missingParts({ name, children, to }: Element): Edit[] {
  let next = to;
  const edits = (PARTS[name] ?? []).toReversed().map((part) => {
    const found = children.find((child) => child.name === part);
    next = found?.start ?? next;
    return found ? [] : [insert(next, `<${part}/>`)];
  });
  return edits.reverse().flat();
}

/** Word makes none with more columns. */
const MOST_CELLS = 64;

/** The rows of a matrix are equally long. */
function missingCells({ children }: Element): Edit[] {
  const rows = children.filter(({ name }) => name === 'm:mr');
  const longest = rows.reduce((most, row) => Math.max(most, row.children.length), 0);
  const missing = (row: Element) => Math.max(0, Math.min(longest, MOST_CELLS) - row.children.length);
  return rows.map((row) => insert(row.to, '<m:e/>'.repeat(missing(row))));
}

/** LibreOffice looks for the parts of a formula one after the other. Where one is missing, it loses those that follow. */
export function withAllParts(xml: string): string {
  const edits: Edit[] = [];
  const waiting = [parse(xml)];
  for (let element = waiting.pop(); element; element = waiting.pop()) {
    edits.push(...(element.name === 'm:m' ? missingCells(element) : missingParts(element)));
    for (const child of element.children) waiting.push(child);
  }
  return edited(xml, edits);
}
