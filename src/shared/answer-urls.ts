import { markdownUrls } from '#core/markdown-urls';

/** Parsing Markdown is slow, and most answers hold no address. */
const mayHoldAddress = /:\/\/|www\.|@|\]:|\]\((?!slide:)/i;

/** The targets of an answer's links, and its bare addresses. */
export function answerUrls(markdown: string): string[] {
  if (!mayHoldAddress.test(markdown)) return [];
  return markdownUrls(markdown)
    .map((url) => url.trim())
    .filter((url) => !/^slide:\d+$/.test(url));
}
