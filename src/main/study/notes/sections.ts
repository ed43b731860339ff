// The section of one page in the notes: from its H3 heading to the next. A line of code is never a heading.
import { fencedLines, hasOpenFence } from '#shared/markdown-code';
import { stripSourceBoundaryMarkers } from '#shared/source-boundary';

const H3_HEADING = /^### ./;
/** Whatever its label says: in Korean notes a model may translate it. */
const SLIDE_LINK = /\]\(slide:(\d+)[\s)]/;
const anyHeading = /^ {0,3}#{1,6}(?:\s|$)/;

interface PageSection {
  page: number;
  markdown: string;
}

/** A heading that names several pages belongs to the first; one that names none has NaN. */
function sectionHeadings(markdown: string): { page: number; start: number }[] {
  const lines = markdown.split('\n');
  const fenced = fencedLines(lines);
  let next = 0;
  return lines.flatMap((line, index) => {
    const start = next;
    next += line.length + 1;
    return !fenced[index] && H3_HEADING.test(line) ? { page: Number(SLIDE_LINK.exec(line)?.[1]), start } : [];
  });
}

export function notesPageSection(markdown: string, page: number) {
  const headings = sectionHeadings(markdown);
  const index = headings.findIndex((heading) => heading.page === page);
  const start = headings[index]?.start;
  if (start === undefined) return undefined;
  const end = headings[index + 1]?.start ?? markdown.length;
  return { page, markdown: markdown.slice(start, end).trimEnd(), start, end };
}

/** Each section takes the place of its page's, or else goes before the first later page. */
export function upsertNotesPageSections(markdown: string, replacements: PageSection[]): string {
  let notes = markdown;
  for (const section of replacements.toSorted((one, other) => one.page - other.page)) {
    const laterPage = sectionHeadings(notes).find(({ page }) => page > section.page)?.start ?? notes.length;
    const { start = laterPage, end = laterPage } = notesPageSection(notes, section.page) ?? {};
    const pieces = [notes.slice(0, start).trimEnd(), section.markdown.trim(), notes.slice(end).trimStart()];
    notes = pieces.filter(Boolean).join('\n\n');
  }
  return notes.trimEnd();
}

function splitSection(section: string): { heading?: string; body: string } {
  const [first = '', ...rest] = section.trim().split('\n');
  if (!anyHeading.test(first)) return { body: section.trim() };
  return { heading: first.trim(), body: rest.join('\n').trim() };
}

/** Whether this is one complete section. Anything else would empty its page's section or damage its neighbours. */
export function isWholeSection(generated: string): boolean {
  const { heading, body: written } = splitSection(generated);
  const body = stripSourceBoundaryMarkers(written);
  const lines = body.split('\n');
  const fenced = fencedLines(lines);
  const hasAnother = lines.some((line, index) => !fenced[index] && anyHeading.test(line));
  return heading !== undefined && body.trim() !== '' && !hasAnother && !hasOpenFence(body);
}

/** The heading of a section never changes, so the student finds it again. */
export function normalizeUpdatedSection(
  page: number,
  current: string | undefined,
  generated: string,
): string {
  const { heading = '', body } = splitSection(generated);
  if (current) return `${splitSection(current).heading}\n\n${body}`;
  if (notesPageSection(heading, page)) return generated.trim();
  return `### Updated notes [slide ${page}](slide:${page})\n\n${body}`;
}
