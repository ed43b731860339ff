import * as m from '#messages';
import { mapOutsideFences, mapOutsideInlineCode } from '#shared/markdown-code';
import type { FlashcardContent } from '../../data/flashcards.ts';
import { findSpans } from '../../markdown/index.ts';
import { downloadBlob } from '../../material/index.ts';
import type { FlashcardDeck } from './decks.ts';

export type ExportFormat = 'anki' | 'csv';

const linesOf = (lines: string[]) => lines.map((line) => `${line}\n`).join('');

/** The label of a link in a formula. */
const withoutLinks = (formula: string) =>
  formula.replace(/(?<!\\)\\href\s*\{[^{}]*\}/g, '').replace(/(?<!\\)\\url(?![A-Za-z])/g, '\\text');

/**
 * A lecture can have the model write what leads away or loads something once Anki reads it, wherever on a card that
 * stands: TeX commands, and marks such as `[sound:…]`. With a sign between that nobody sees, they are text.
 */
const ankiCommand =
  /\\(?=(?:href|url|style|mmlToken|bbox)(?![A-Za-z]))|\[(?=\/?(?:sound:|anki:|latex\]|\${1,2}\]))/gi;

/** Anki reads formulas between \( and \) or \[ and \]. Prices stay as they are. */
function ankiFormula(formula: string): string {
  if (formula.startsWith('$$')) return `\\[${formula.slice(2, -2).trim()}\\]`;
  return formula.startsWith('$') ? `\\(${formula.slice(1, -1).trim()}\\)` : formula;
}

function withAnkiMath(text: string): string {
  let converted = '';
  let done = 0;
  for (const { kind, start, end } of findSpans(text)) {
    if (kind !== 'math') continue;
    converted += text.slice(done, start) + withoutLinks(ankiFormula(text.slice(start, end)));
    done = end;
  }
  return converted + text.slice(done);
}

/** The stars of code, as in `a**2`, stay. */
const codeOrBold = /(?<!`)(`+)[^`]+\1|\*\*((?:`[^`\n]+`|[^*`\n])+)\*\*/g;

export function ankiFieldHtml(text: string): string {
  const lines = text.trim().replace(/\r\n?/g, '\n');
  return (
    mapOutsideFences(lines, (prose) => mapOutsideInlineCode(prose, withAnkiMath))
      .replaceAll('&', '&amp;')
      .replaceAll('<', '&lt;')
      .replaceAll('>', '&gt;')
      .replaceAll('"', '&quot;')
      // Anki skips a line that begins with "#".
      .replace(/^#/, '&#35;')
      .replace(codeOrBold, (found, _, bold) => (bold === undefined ? found : `<strong>${bold}</strong>`))
      .replaceAll('\t', ' ')
      .replace(/```[\s\S]*?```/g, (code) => code.replace(/^ +/gm, (indent) => '&nbsp;'.repeat(indent.length)))
      .replaceAll('\n', '<br>')
      .replace(ankiCommand, '$&&#8288;')
  );
}

const ankiTags = ({ topic, sourcePage }: FlashcardContent) =>
  ['mivex', topic?.trim().replace(/\s+/g, '-'), sourcePage && `slide-${sourcePage}`]
    .filter(Boolean)
    .join(' ');

export function buildAnkiExport(deckTitle: string, cards: FlashcardContent[]): string {
  const fieldsOf = (card: FlashcardContent) => [card.front, card.back, card.hint ?? ''].map(ankiFieldHtml);
  return linesOf([
    '#separator:tab',
    '#html:true',
    `#deck:Mivex::${deckTitle.replace(/[\r\n\t]+/g, ' ').trim()}`,
    '#columns:Front\tBack\tHint\tTags',
    '#tags column:4',
    ...cards.map((card) => [...fieldsOf(card), ankiTags(card)].join('\t')),
  ]);
}

/** A spreadsheet runs a cell that begins like a formula, and a model may have written it. */
function csvCell(text: string): string {
  const wouldRun = /^[=+\-@\t\r]/.test(text) && !/^[+-]?\d+(?:\.\d+)?$/.test(text);
  return `"${wouldRun ? "'" : ''}${text.replaceAll('"', '""')}"`;
}

export function buildCsvExport(cards: FlashcardContent[]): string {
  const rows = [
    ['Front', 'Back', 'Hint', 'Topic', 'Source Page'],
    ...cards.map(({ front, back, hint, topic, sourcePage }) => [front, back, hint, topic, sourcePage]),
  ];
  return linesOf(rows.map((cells) => cells.map((cell) => csvCell(String(cell ?? ''))).join(',')));
}

export function flashcardsExportFileName(baseName: string, extension: string): string {
  const name = baseName
    .normalize('NFKC')
    .replace(/[\p{Cc}<>:"/\\|?*]/gu, '-')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 80);
  return `${name || 'lecture'}-flashcards.${extension}`;
}

export function downloadDeck(deck: FlashcardDeck, format: ExportFormat, documentTitle?: string): void {
  const baseName = `${documentTitle || m.flashcards_default_deck_title()}-${deck.title}`;
  // Without the byte-order mark, spreadsheets read Korean in another encoding.
  const [content, type, extension] =
    format === 'anki'
      ? [buildAnkiExport(deck.title, deck.cards), 'text/plain', 'txt']
      : [`\uFEFF${buildCsvExport(deck.cards)}`, 'text/csv', 'csv'];
  downloadBlob(
    flashcardsExportFileName(baseName, extension),
    new Blob([content], { type: `${type};charset=utf-8` }),
  );
}
