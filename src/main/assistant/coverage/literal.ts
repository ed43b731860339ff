// Which files hold a phrase. No model is asked, so the count is exact.
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { AssistantAnswerRecord, AssistantCitation } from '#contracts/assistant';
import { type Locale, text } from '#messages/text';
import { assistantLimitation, plainTitle } from '../plan/index.ts';
import type { AssistantSource } from '../sources/index.ts';
import { missingMaterial, normalized } from './names.ts';

const whichPhrase = text('Which word or phrase should I look for?', '검색할 단어나 구절을 알려 주세요.');
const atLeast = text('at least {count}', '최소 {count}');
const foundOne = text(
  'I found {count} distinct saved file containing “{phrase}”.',
  '“{phrase}”을(를) 포함하는 자료를 {count}개 찾았어요.',
);
const foundOther = text(
  'I found {count} distinct saved files containing “{phrase}”.',
  '“{phrase}”을(를) 포함하는 자료를 {count}개 찾았어요.',
);

interface Scan {
  phrase: string;
  operation: 'list' | 'count' | 'exists';
}

/** The phrase's words in their order, whatever stands between them. A Korean one may go on with a particle. */
function patternOf(phrase: string): RegExp | undefined {
  const words = normalized(phrase).match(/[\p{L}\p{N}]+/gu);
  if (!words) return undefined;
  const end = /\p{Script=Hangul}$/u.test(words.join('')) ? '' : '(?![\\p{L}\\p{N}])';
  return new RegExp(`(?<![\\p{L}\\p{N}])${words.join('[^\\p{L}\\p{N}]+')}${end}`, 'iu');
}

/** The phrase's first place in a file. */
export function findLiteralMaterial(source: AssistantSource, phrase: string) {
  const pattern = patternOf(phrase);
  if (!pattern || !source.available) return undefined;
  const passages = source.pageTexts?.length ? source.pageTexts : [{ page: undefined, text: source.text }];
  for (const { page, text } of passages) {
    const comparable = text.normalize('NFKC');
    const match = pattern.exec(comparable);
    if (!match) continue;
    const end = match.index + match[0].length;
    return { page, excerpt: comparable.slice(Math.max(0, match.index - 110), end + 160) };
  }
  return undefined;
}

/** Only a file that was read to its end can be said not to hold a phrase. */
function isComplete({ available, text, contentTruncated, pageCount, pageTexts = [] }: AssistantSource) {
  const readPages = new Set(pageTexts.filter((one) => one.text.trim()).map(({ page }) => page));
  return available && text !== '' && !contentTruncated && (!pageCount || readPages.size === pageCount);
}

/** How files are read for a scan. Copies need telling apart only among those that the answer will name. */
export function scanSelection({ phrase, operation }: Scan) {
  const holdsPhrase = (source: AssistantSource) => findLiteralMaterial(source, phrase) !== undefined;
  return {
    literalScan: true,
    stopAfter: operation === 'exists' ? holdsPhrase : undefined,
    needsHash: (source: AssistantSource) => !isComplete(source) || holdsPhrase(source),
  };
}

export async function literalMaterialAnswer(
  sources: AssistantSource[],
  { phrase, operation }: Scan,
  locale: Locale,
): Promise<AssistantAnswerRecord> {
  if (!patternOf(phrase)) return assistantLimitation(whichPhrase({}, { locale }));
  const seen = new Set<string>();
  const citations: AssistantCitation[] = [];
  const gaps: string[] = [];
  const isSettled = () => operation === 'exists' && citations.length > 0;
  for (const source of sources) {
    const identity = source.contentHash ?? source.id;
    if (seen.has(identity)) continue;
    seen.add(identity);
    const found = findLiteralMaterial(source, phrase);
    if (found) citations.push({ sourceId: source.id, title: source.title, url: source.url, ...found });
    else if (!isComplete(source)) gaps.push(source.title);
    if (isSettled()) break;
    await nextTurn(); // a semester has thousands of pages
  }

  const isPartial = gaps.length > 0 && !isSettled();
  const count = isPartial ? atLeast({ count: citations.length }, { locale }) : citations.length;
  const lines = [
    (citations.length === 1 ? foundOne : foundOther)({ count, phrase }, { locale }),
    ...citations.map(({ title }, index) => `- ${plainTitle(title)} [${index + 1}]`),
    ...(isPartial ? [missingMaterial(locale, gaps)] : []),
  ];
  const answer = { text: lines.join('\n'), citations, lastSyncedAt: null };
  return isPartial ? { ...answer, assistantEvidence: 'partial' } : answer;
}
