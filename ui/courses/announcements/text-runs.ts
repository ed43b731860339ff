import { singleSpaced } from '#shared/plain-words';
import { externalUrl } from '#shared/urls';

const PREVIEW_LENGTH = 320;

export interface TextRun {
  text: string;
  href?: string;
}

export const safeHttpsUrl = (link: string) => (externalUrl(link) ? new URL(link).href : null);

export function announcementPreview(text: string): string {
  const line = singleSpaced(text);
  return line.length > PREVIEW_LENGTH ? `${line.slice(0, PREVIEW_LENGTH)}…` : line;
}

/** A single line break stays inside its paragraph. */
export const paragraphsOf = (text: string) =>
  text
    .replace(/\r\n?/g, '\n')
    .trim()
    .split(/\n(?:[ \t]*\n)+/)
    .filter(Boolean);

/** Punctuation, and a bracket that the address didn't open, belong to the sentence around it. */
function withoutSentenceEnd(found: string): string {
  let address = found.replace(/[.,!?;:]+$/, '');
  let unopened = address.split(')').length - address.split('(').length;
  while (address.endsWith(')') && unopened-- > 0) address = address.slice(0, -1);
  return address;
}

export function linkifyHttps(text: string): TextRun[] {
  const runs: TextRun[] = [];
  let end = 0;
  // A Korean ending stands right behind an address.
  for (const match of text.matchAll(/https:\/\/[^\s<>"'\u3131-\u318e\uac00-\ud7a3]+/gi)) {
    const address = withoutSentenceEnd(match[0]);
    const href = safeHttpsUrl(address);
    if (!href) continue;
    runs.push({ text: text.slice(end, match.index) }, { text: address, href });
    end = match.index + address.length;
  }
  return [...runs, { text: text.slice(end) }].filter((run) => run.text);
}
