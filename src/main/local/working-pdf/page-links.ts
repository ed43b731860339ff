// What was made from a lecture leads to its pages by their numbers, which another program may have changed.
import { linkSlideReferences } from '#shared/slide-links';
import type { LocalDatabase } from '../database/index.ts';
import type { KnownPage } from './worker/index.ts';

/** Where links to each known page led, and where they lead now: `slide:` and its number, or else `gone:` and its key. */
type Targets = Map<string | undefined, string>;

const numberIn = (target = ''): string | undefined => /^slide:(\d+)$/.exec(target)?.[1];

const pageLink = /(\[[^\][\n]{0,200})?\]\(((?:slide|gone):(\d+))(?=[\s)])/g;

/**
 * Where a label names the page, the student sees only the link's own number, and nothing while the page is gone. Its
 * numbers are for the model, and tell a range.
 */
export const followPages = (text: string, targets: Targets): string =>
  linkSlideReferences(text).replace(pageLink, (_, label = '', before: string, page: string) => {
    const target = targets.get(before) ?? before;
    const [first, last = first] = label.match(/\d+/g) ?? [];
    if (label !== '[' && first !== page) return `${label}](${target}`;
    const [start, end] = [numberIn(target), numberIn(targets.get(`slide:${last}`))];
    if (!start) return `[](${target}`;
    return `[${Number(end) > Number(start) ? `slides ${start}-${end}` : `slide ${start}`}](${target}`;
  });

const inExams = 'source_id IN (SELECT id FROM mock_exam_sources WHERE document_id = ?)';

/** Times stay as they are: notes that look newer than the marks would hide that these are missing in them. */
export function movePageLinks(
  database: LocalDatabase,
  id: string,
  known: KnownPage[],
  places: (number | null)[],
): void {
  const targetOf = ({ key }: KnownPage, page?: number | null) => (page ? `slide:${page}` : `gone:${key}`);
  const targets: Targets = new Map(
    known.map((page, index) => [targetOf(page, page.gone ? null : index + 1), targetOf(page, places[index])]),
  );
  if ([...targets].every(([before, now]) => before === now)) return;

  database.db.function('follow_pages', (text) => text && followPages(String(text), targets));
  for (const update of [
    'document_notes SET content = follow_pages(content) WHERE document_id = ?',
    `generated_questions SET stem = follow_pages(stem), options = follow_pages(options),
       answer = follow_pages(answer), rationale = follow_pages(rationale) WHERE document_id = ?`,
    `mock_exam_questions SET rationale = follow_pages(rationale) WHERE ${inExams}`,
  ])
    database.statement(`UPDATE ${update}`).run(id);

  for (const [table, where] of [
    ['flashcards', 'document_id = ?'],
    ['mock_exam_questions', inExams],
  ]) {
    const rows = database.statement(`SELECT id, source_page FROM ${table} WHERE ${where}`).all(id);
    for (const { id: row, source_page: page } of rows) {
      const goneKey = `pdf-source:${id}:${row}`;
      const before = page ? `slide:${page}` : database.preference(goneKey);
      const now = targets.get(before);
      if (!now || now === before) continue;
      const number = numberIn(now);
      database.statement(`UPDATE ${table} SET source_page = ? WHERE id = ?`).run(number ?? null, row);
      if (number) database.deletePreference(goneKey);
      else database.setPreference(goneKey, now);
    }
  }
}
