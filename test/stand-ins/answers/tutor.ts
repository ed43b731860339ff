// The tutor's steps: a look into the course's records for a date, else an answer from the open file's pages.
import { quotable, tell } from './assistant/materials.ts';
import { closest } from './assistant/words.ts';
import type { Asked } from './index.ts';

interface Evidence {
  handle: string;
  title: string;
  excerpt: string;
  page?: number;
  /** Only records have one. */
  kind?: string;
}

interface TutorInput {
  question: string;
  currentPage: number;
  availableActions: string[];
  evidence: Evidence[];
}

const nothing = {
  en: 'I found nothing about that in this file. Select the part that you mean, and I will explain it.',
  ko: '이 파일에서는 관련 내용을 찾지 못했어요. 궁금한 부분을 선택해 주시면 설명해 드릴게요.',
};

/**
 * The English words that are short or part of others stand between \b, so "residue" isn't taken
 * for "due". The Korean ones have no such bounds, since particles are written onto them.
 */
const aboutDates = /\bdue\b|deadline|\bexam\b|midterm|quiz|homework|마감|과제|시험|중간고사|기말고사|퀴즈/i;
const aboutThisPage = /\bthis\b|\bhere\b|\bselect|이 (?:페이지|부분|슬라이드|쪽)|이거|여기|선택/i;
const aboutAll = /summar|overview|key (?:ideas|points|concepts)|요약|정리|핵심/i;

const aboutExample = /example|예제|예시/i;

/** As a model writes them: in both languages, and without the question's particles. */
const searchTerms = (question: string) =>
  ['quiz 퀴즈', 'midterm 중간고사', 'final 기말고사', 'homework assignment 과제', 'exam 시험'].find((terms) =>
    new RegExp(terms.replace(/(\w+) /g, '\\b$1\\b|'), 'i').test(question),
  ) ?? question;

/**
 * A record that begins "Saved deadline: 2026-10-02 23:59 Essay" is quoted as "2026-10-02 23:59 ·
 * Essay": the label goes and the sixteen characters after it stay in front.
 */
const quoteRecord = ({ title, excerpt }: Evidence) =>
  `**${quotable(title)}:** ${quotable(excerpt.replace(/^Saved deadline: (.{16})/, '$1 ·'))}`;

/**
 * The first line of the text is the JSON input and the lines after it are labels. The checks run
 * from the narrowest to the widest, and the first that fits returns.
 */
export function tutorStep({ text, language }: Asked) {
  const [input = '', ...labels] = text.split('\n');
  const { question, currentPage, availableActions, evidence }: TutorInput = JSON.parse(input);
  // The lookup is asked for only while it is on offer. Without it the same question goes on to the
  // records among the evidence.
  if (aboutDates.test(question) && availableActions.includes('course_lookup')) {
    return { action: 'course_lookup', kind: 'records', query: searchTerms(question) };
  }
  const say = (item: Evidence, isBrief = false) =>
    item.kind ? quoteRecord(item) : tell(item, language, isBrief);
  // Several items are told briefly, one in full. Without items the joined text is empty, so the
  // sentence from `nothing` takes its place and the basis is "limitation".
  const answer = (items: Evidence[], lineOf = (line: string) => line) => ({
    action: 'answer',
    review: false,
    basis: items.length ? 'sources' : 'limitation',
    text:
      items.map((item) => lineOf(`${say(item, items.length > 1)} [[evidence:${item.handle}]]`)).join('\n') ||
      nothing[language],
  });

  if (aboutDates.test(question)) return answer(evidence.filter(({ kind }) => kind).slice(0, 1));
  // Keeps the first excerpt of each page, in page order. The filter makes a new array, so the sort
  // leaves the evidence as it came.
  const pages = evidence
    .filter((item) => evidence.find(({ page }) => page === item.page) === item)
    .sort((one, other) => (one.page ?? 0) - (other.page ?? 0));
  const current = pages.filter(({ page }) => page === currentPage);
  if (labels.some((label) => label.startsWith('Selected PDF region'))) return answer(current);
  if (aboutAll.test(question) && !/page|slide|페이지|쪽/i.test(question)) {
    // At most six pages: of 14, every third is taken (14 / 6 rounded up), which gives the 3rd,
    // 6th, 9th and 12th. Up to six pages are all taken.
    const everyFew = pages.filter((_, index) => (index + 1) % Math.ceil(pages.length / 6) === 0);
    return answer(everyFew, (line) => `- ${line}`);
  }
  if (aboutExample.test(question)) {
    // The first page is passed over. If no other page names an example, the second one serves, and
    // a file with a single page falls back to the current page.
    const inside = pages.slice(1);
    const worked = inside.find(({ excerpt }) => aboutExample.test(excerpt)) ?? inside[0];
    return answer(worked ? [worked] : current);
  }
  if (aboutThisPage.test(question)) return answer(current);
  const inBothLanguages = (item: Evidence) => `${item.excerpt} ${tell(item, 'en')} ${tell(item, 'ko')}`;
  // A page about it goes before one that only mentions it, as the cover does.
  const headings = (item: Evidence) =>
    (['en', 'ko'] as const).map((each) => tell(item, each).match(/^\*\*.+?\*\*/)).join(' ');
  // Matches in headings come before matches in the whole text. `closest` returns nothing when no
  // word fits, so the second search decides then.
  const ranked = [headings, inBothLanguages].flatMap((textOf) => closest(question, pages, textOf));
  return answer(ranked.slice(0, 1));
}
