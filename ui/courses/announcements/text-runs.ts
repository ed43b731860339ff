import { singleSpaced } from '#shared/plain-words';
import { externalUrl } from '#shared/urls';

const PREVIEW_LENGTH = 320;

export interface TextRun {
  text: string;
  href?: string;
}

export const safeHttpsUrl = (link: string) => (externalUrl(link) ? new URL(link).href : null);

export function announcementPreview(text: string): string {
  const line = singleSpaced(text.replace(deadlineForModel, ''));
  return line.length > PREVIEW_LENGTH ? `${line.slice(0, PREVIEW_LENGTH)}…` : line;
}

/** The host ends an assignment's stored text with its deadline, for the model. */
const deadlineForModel = /\n\nDrelo assignment due_at: \S+$/;

/** A single line break stays inside its paragraph. */
export const paragraphsOf = (text: string) =>
  text
    .replace(deadlineForModel, '')
    .replace(/\r\n?/g, '\n')
    .trim()
    .split(/\n(?:[ \t]*\n)+/)
    .filter(Boolean);

/** Punctuation, and a bracket that the address didn't open, belong to the sentence around it. */
function withoutSentenceEnd(found: string): string {
  let kept = found.replace(/(?<![.,!?;:~])[.,!?;:~]+$/, '');
  let unopened = kept.split(')').length - kept.split('(').length;
  while (kept.endsWith(')') && unopened-- > 0) kept = kept.slice(0, -1);
  return kept;
}

/** A Korean word may be a part of its path, but an ending stands right behind it. */
const address = /https:\/\/(?:[^\s<>"'\u3131-\u318e가-힣]|(?<=[/=_-])[가-힣]+|[가-힣]+(?=[/_%-]|\.[a-z]))+/gi;

export function linkifyHttps(text: string): TextRun[] {
  const runs: TextRun[] = [];
  let end = 0;
  for (const match of text.matchAll(address)) {
    const found = withoutSentenceEnd(match[0]);
    const href = safeHttpsUrl(found);
    if (!href) continue;
    runs.push({ text: text.slice(end, match.index) }, { text: found, href });
    end = match.index + found.length;
  }
  return [...runs, { text: text.slice(end) }].filter((run) => run.text);
}
