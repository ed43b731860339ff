/*
 * Builds a lecture for a file from its page count alone. `unknownLecture` picks the wording of one
 * language, and `pageOf` turns each page number into a title, a card and four questions. The
 * questions with a definite answer ask only about the order of pages, since that follows from the
 * number, and the open one sends the student back to the page.
 */
import type { Lecture, Page, Question } from './lectures.ts';

const words = {
  en: {
    topic: 'Your own file',
    title: (page: number) => `Page ${page}`,
    explain: (page: number) => `Explain page ${page} in your own words.`,
    unknown: 'Compare with the page: this demo only knows its own lectures.',
    next: (page: number) => `Which page comes after page ${page}?`,
    isNext: (page: number) => `Page ${page + 1} comes after page ${page}.`,
    fillIn: (page: number) => `After page ${page} comes page _____.`,
    choices: ['True', 'False'],
  },
  ko: {
    topic: '직접 추가한 파일',
    title: (page: number) => `${page}쪽`,
    explain: (page: number) => `${page}쪽의 내용을 자신의 말로 설명하세요.`,
    unknown: '해당 쪽과 비교해 보세요. 이 데모는 데모 강의의 내용만 알고 있어요.',
    next: (page: number) => `${page}쪽 다음은 몇 쪽인가요?`,
    isNext: (page: number) => `${page}쪽 다음은 ${page + 1}쪽이다.`,
    fillIn: (page: number) => `${page}쪽 다음은 _____쪽이다.`,
    choices: ['참', '거짓'],
  },
};

/** A file that the student has added: all that is known of it is how many pages it has. */
export function unknownLecture(title: string, pageCount: number, language: 'en' | 'ko'): Lecture {
  const say = words[language];
  function pageOf(page: number): Page {
    // `as const` keeps 'easy' a literal type, which it would otherwise lose before it is spread
    // into the questions.
    const common = {
      topic: say.topic,
      difficulty: 'easy',
      rationale: `${say.isNext(page)} [slide ${page}](slide:${page})`,
    } as const;
    // The four pages that follow, so for page 3 the options are pages 4 to 7. The right one comes
    // first, which is why the answer is 'A'.
    const pages = [1, 2, 3, 4].map((step) => say.title(page + step));
    const questions: Question[] = [
      { ...common, type: 'multiple_choice', stem: say.next(page), options: pages, answer: 'A' },
      { ...common, type: 'true_false', stem: say.isNext(page), options: say.choices, answer: 'A' },
      { ...common, type: 'fill_blank', stem: say.fillIn(page), options: [], answer: String(page + 1) },
      { ...common, type: 'free_response', stem: say.explain(page), options: [], answer: say.unknown },
    ];
    const card = { front: say.explain(page), back: say.unknown, hint: say.title(page) };
    return {
      page,
      title: say.title(page),
      topic: say.topic,
      summary: say.unknown,
      keyPoints: [],
      card,
      questions,
    };
  }
  // Page numbers begin at 1 while the index begins at 0. A count of 0 gives a lecture without
  // pages.
  return { name: title, title, pages: Array.from({ length: pageCount }, (_, index) => pageOf(index + 1)) };
}
