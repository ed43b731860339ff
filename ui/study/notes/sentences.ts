// The host quotes a page by its lines. A PDF breaks them in mid-sentence, and a formula into a line for each sign.

/** Shorter lines are titles, labels or bullets, which end where they seem to. */
const FULL_LINE = 35;

const hasWords = (line: string) => /\p{L}{4}|\p{Script=Hangul}{2}/u.test(line);
const endsSentence = /[.?!:。]$/;
const goesOn = /^[\p{Ll}\p{Lo},.;)]/u;
const betweenSentences = /(?<=[\p{L})]{2}[.?!]) (?=[\p{Lu}\p{Lo}])/gu;

function continues(before: string, line: string): boolean {
  if (!hasWords(before) && !hasWords(line)) return true;
  return before.length >= FULL_LINE && !endsSentence.test(before) && goesOn.test(line);
}

/** The text of a page with a line for each sentence, and one for each run of signs. */
export function inSentences(pageText: string): string {
  const lines = pageText.split(/[\r\n]+/).map((line) => line.trim());
  return lines
    .map((line, index) => (continues(lines[index - 1] ?? '', line) ? ' ' : '\n') + line)
    .join('')
    .replace(betweenSentences, '\n')
    .trim();
}
