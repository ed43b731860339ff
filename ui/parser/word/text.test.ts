import { expect, test } from 'vitest';
import type { Links } from '../../../test/documents/package.ts';
import { oldFormula, paragraph, wordFile } from '../../../test/documents/word.ts';
import { readWordText } from './text.ts';

const W = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';

const level = (ilvl: number, format: string, label: string, more = '') =>
  `<w:lvl w:ilvl="${ilvl}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${label}"/></w:lvl>`;
const kind = (id: number, levels: string) =>
  `<w:abstractNum w:abstractNumId="${id}">${levels}</w:abstractNum>`;
const list = (id: number, of: number, more = '') =>
  `<w:num w:numId="${id}"><w:abstractNumId w:val="${of}"/>${more}</w:num>`;
const restarted = '<w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride>';

const numbering = `<w:numbering ${W}>
  ${kind(0, level(0, 'decimal', '%1.') + level(1, 'lowerLetter', '%2)') + level(2, 'upperRoman', '%1-%3'))}
  ${kind(1, level(0, 'bullet', '•'))}
  ${kind(2, level(0, 'ganada', '%1.') + level(1, 'decimalEnclosedCircle', '%2'))}
  ${kind(3, level(0, 'decimal', 'Chapter %1', '<w:pStyle w:val="Title1"/>') + level(1, 'decimal', '%1.%2', '<w:pStyle w:val="Title2"/>'))}
  ${list(1, 0)}${list(2, 0, restarted)}${list(3, 1)}${list(4, 2)}${list(5, 3)}</w:numbering>`;

const style = (id: string, more: string) => `<w:style w:styleId="${id}"><w:pPr>${more}</w:pPr></w:style>`;
const styles = `<w:styles ${W}>
  ${style('Title1', '<w:numPr><w:numId w:val="5"/></w:numPr>')}
  ${style('Title2', '<w:numPr><w:numId w:val="5"/></w:numPr>')}</w:styles>`;

const withProperties = (text: string, properties: string) =>
  paragraph(text).replace('<w:p>', `<w:p><w:pPr>${properties}</w:pPr>`);
const item = (text: string, listId: number, depth = 0) =>
  withProperties(text, `<w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${listId}"/></w:numPr>`);
const title = (text: string, name: string) => withProperties(text, `<w:pStyle w:val="${name}"/>`);

const LISTS: Links = { numbering: ['numbering', 'numbering.xml'], styles: ['styles', 'styles.xml'] };

const part = (text: string, look = '') => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`;

const letter = (text: string) => `<m:r><m:t>${text}</m:t></m:r>`;

const rows = (...cells: string[][]) =>
  `<w:tbl>${cells.map((row) => `<w:tr>${row.map((text) => `<w:tc>${paragraph(text)}</w:tc>`).join('')}</w:tr>`).join('')}</w:tbl>`;

test.each([
  [
    'the questions of a sheet, whose parts begin anew below each',
    item('Sketch', 1) +
      item('Find V_O', 1, 1) +
      item('Find I', 1, 1) +
      item('Prove', 1) +
      item('First', 1, 1),
    '1. Sketch\na) Find V_O\nb) Find I\n2. Prove\na) First',
  ],
  [
    'a second list that begins anew, and one that goes on',
    item('A', 1) + item('B', 2) + item('C', 1),
    '1. A\n1. B\n2. C',
  ],
  ['a level that skips one', item('A', 1) + item('B', 1, 2), '1. A\n1-I B'],
  [
    'an item whose level isn’t named, as it is the first',
    withProperties('A', '<w:numPr><w:numId w:val="1"/></w:numPr>'),
    '1. A',
  ],
  ['bullets, which say nothing', item('A', 3), 'A'],
  ['Korean ones', item('정의', 4) + item('예', 4, 1) + item('정리', 4), '가. 정의\n① 예\n나. 정리'],
  [
    'titles, which have theirs from their style, and one without',
    title('Sets', 'Title1') +
      title('Union', 'Title2') +
      title('Not one', 'Title2').replace('</w:pPr>', '<w:numPr><w:numId w:val="0"/></w:numPr></w:pPr>') +
      title('Cut', 'Title2'),
    'Chapter 1 Sets\n1.1 Union\nNot one\n1.2 Cut',
  ],
  [
    'a plan with an empty week, whose columns stay, and a value in bars',
    rows(['1', 'Sets', 'HW 1'], ['2', '', 'HW 2'], ['3', 'Maps', ''], ['', '|x|', '']),
    '1 | Sets | HW 1\n2 |  | HW 2\n3 | Maps\n | |x|',
  ],
  [
    'what is raised, and no hidden solution',
    `<w:p>${part('10')}${part('-3', '<w:vertAlign w:val="superscript"/>')}${part(' mol on the 1')}
      ${part('st', '<w:vertAlign w:val="superscript"/>')}${part('x = 5', '<w:vanish/>')}</w:p>`,
    '10⁻³ mol on the 1st',
  ],
  [
    'a cube root, whose 3 is no exponent of the number before it',
    `<w:p><m:oMath>${letter('2')}<m:rad><m:deg>${letter('3')}</m:deg><m:e>${letter('x')}</m:e></m:rad></m:oMath></w:p>`,
    '2√[3]x',
  ],
  [
    'a formula whose program names its parts otherwise',
    `<w:p><f:oMath xmlns:f="formulas"><f:d><f:dPr><f:begChr f:val="["/></f:dPr><f:e><f:r><f:t>0,1</f:t></f:r></f:e></f:d></f:oMath></w:p>`,
    '[0,1)',
  ],
])('the words of a Word file hold %s', async (_, body, text) => {
  const file = await wordFile(body, LISTS, { 'numbering.xml': numbering, 'styles.xml': styles });
  expect((await readWordText(file)).trim()).toBe(text.trim());
});

test.each([
  ['Word on the web', 'word/document2.xml', '/word/'],
  ['a program with folders of its own', 'my texts/main.xml', '/my%20texts/./parts/../'],
])('the words and numbers of a file are found where %s has put them', async (_, main, folder) => {
  const links: Links = {
    a: ['numbering', `${folder}numbering2.xml`],
    b: ['styles', `${folder}styles2.xml`],
  };
  const others = { 'numbering2.xml': numbering, 'styles2.xml': styles };
  const file = await wordFile(title('Sets', 'Title1') + item('Sketch', 1), links, others, main);
  expect((await readWordText(file)).trim()).toBe('Chapter 1 Sets\n1. Sketch');
});

/** The picture that the older formula editor leaves of a few letters. */
function drawing(letters: string): Uint8Array {
  const words = (...values: number[]) => [...new Uint8Array(Int16Array.from(values).buffer)];
  const codes = [...letters].map((letter) => letter.charCodeAt(0));
  const text = [...words(6 + codes.length / 2, 0, 0x0521, codes.length), ...codes, ...words(50, 10)];
  const size = words(0xcdd7, 0x9ac6, 0, 0, 0, 100, 100, 96, 0, 0, 0);
  const header = words(1, 9, 0x300, 12 + text.length / 2, 0, 1, 200, 0, 0);
  return Uint8Array.from([...size, ...header, ...text, ...words(3, 0, 0)]);
}

test('an exponent has the formula of the older editor that it holds', async () => {
  const power = `<m:sSup><m:e>${letter('e')}</m:e><m:sup>${letter('n+')}<m:r>${oldFormula('old')}</m:r></m:sup></m:sSup>`;
  const file = await wordFile(
    `<w:p><m:oMath>${letter('5,   ') + power}</m:oMath></w:p>`,
    { old: ['image', 'media/old.wmf'] },
    { 'media/old.wmf': drawing('2t') },
  );
  expect((await readWordText(file)).trim()).toBe('5,   e^(n+ 2t)');
});

test('a date in the header is read, once, and what stands at the foot of a page', async () => {
  const header = `<w:hdr ${W}>${paragraph('Due on 14 October')}</w:hdr>`;
  const file = await wordFile(
    paragraph('Sketch'),
    { one: ['header', 'header1.xml'], two: ['header', 'header2.xml'], foot: ['footnotes', 'footnotes.xml'] },
    {
      'header1.xml': header,
      'header2.xml': header,
      'footnotes.xml': `<w:footnotes ${W}><w:footnote>${paragraph('See page 4')}</w:footnote></w:footnotes>`,
    },
  );
  const text = (await readWordText(file)).split('\n').filter(Boolean);
  expect(text).toEqual(['Due on 14 October', 'Sketch', 'See page 4']);
});
