// Plans by key words, where a model would understand.
import type { Asked } from '../index.ts';
import { closest, weekOf } from './words.ts';

interface PlannerInput {
  question: string;
  courseCatalogue: { id: string; title: string; inSelectedScope: boolean }[];
  savedFileTitles: { courseId: string; title: string }[];
  savedRecordTitles: { courseId: string; kind: string; title: string }[];
  history: { turnId: string; sourceReferences: { number: number }[] }[];
  pendingRequest?: object;
  hasSelectedImage: boolean;
}

type Language = Asked['language'];

/**
 * Tried only after the title itself, so an entry needs just the other ways to name the course. A
 * title without an entry has to appear in the question literally.
 */
const nicknames: Record<string, RegExp> = {
  'Signals and Systems': /signals|신호/i,
  'Quantum Physics I': /quantum|양자/i,
  자료구조: /data structures/i,
  미시경제학: /economics|경제/i,
  '한국 현대시': /poetry|현대시/i,
};

const replies = {
  greeting: {
    en: 'Hello! Ask me about your deadlines, your lectures, or what you wrote on them.',
    ko: '안녕하세요! 마감, 강의 내용, 직접 남긴 필기에 대해 물어보세요.',
  },
  cannotAct: {
    en: 'I can’t submit or send anything for you, but I can help you to write it.',
    ko: '제가 대신 제출하거나 보낼 수는 없지만, 작성은 도와드릴 수 있어요.',
  },
  whichLecture: { en: 'Which lecture should I explain?', ko: '어느 강의를 설명해 드릴까요?' },
};

/**
 * The optional prefix makes the match "second midterm" and not just "midterm", and planRecords
 * passes that match on as the exam's name. There is no `g` flag, so the shared expression keeps no
 * position between calls.
 */
const exam = /(?:second |final )?(?:midterm|quiz|exam)|중간고사|기말고사|퀴즈|시험/i;
const wantsAll = /summar|explain|overview|전체|정리|요약|설명/i;
/**
 * The position gives the number: "two" is at index 1, so it counts as 2. The space after the short
 * Korean forms keeps 한 from matching in 한국.
 */
const counts = ['one|하나|한 ', 'two|둘|두 ', 'three|셋|세 '];

/** The members in the order of the planner's schema, which the preview of a direct answer relies on. */
export const generalPlan = (answer = '') => ({
  courseContext: { relation: 'not_course_specific', referencedCourseIds: [] as string[] },
  tools: [] as string[],
  intent: 'general',
  courseIds: [] as string[],
  evidence: 'none',
  continueRequest: false,
  safety: 'routine',
  parts: [] as object[],
  answer,
});

export function plan(input: PlannerInput, language: Language): object {
  // Only text that ends in a question mark counts. "When is it due? What is a qubit?" gives two
  // parts, while a single question is planned whole. Once split, words after the last question
  // mark are dropped, and so are questions after the sixth.
  const questions = input.question.match(/[^?]+\?/g) ?? [];
  if (questions.length < 2) return { language, ...planOne(input, language) };
  // Each part is planned on its own. The pending request is cleared, so that no part is taken for
  // its continuation.
  const parts = questions.slice(0, 6).map((question) => ({
    question: question.trim(),
    plan: planOne({ ...input, question, pendingRequest: undefined }, language),
  }));
  return { language, ...generalPlan(), parts };
}

function planOne(input: PlannerInput, language: Language): object {
  const { question, courseCatalogue } = input;
  // Greetings, refusals, follow-ups and requests for clarification need no sources, so they are
  // settled before courses and files are looked up.
  const direct = planWithoutEvidence(input, language);
  if (direct) return { ...generalPlan(), ...direct };
  const courses = courseCatalogue.filter(
    ({ title }) => question.includes(title) || nicknames[title]?.test(question),
  );
  // A question that names no course keeps the files of all courses.
  const files = input.savedFileTitles.filter(
    ({ courseId }) => !courses.length || courses.some(({ id }) => id === courseId),
  );
  // The first planner that recognises the question wins, from narrow to broad. planReading must
  // stay last: it always returns a plan, so `lookup` is never undefined.
  const lookup =
    planFacts(question) ?? planMarks(question, files) ?? planRecords(input) ?? planReading(input, files);
  // `lookup` is spread last, so the `courseIds` that planRecords finds for an exam replace the
  // ones computed here. With no course named, `every` holds for the empty list and the relation is
  // "within_scope".
  return {
    ...generalPlan(),
    courseContext: {
      relation: courses.every(({ inSelectedScope }) => inSelectedScope) ? 'within_scope' : 'outside_scope',
      referencedCourseIds: courses.map(({ id }) => id),
    },
    courseIds: courses.filter(({ inSelectedScope }) => inSelectedScope).map(({ id }) => id),
    continueRequest: Boolean(input.pendingRequest) && 'coverage' in lookup,
    ...lookup,
  };
}

function planWithoutEvidence({ question, history }: PlannerInput, language: Language) {
  const last = history.at(-1);
  // Points at the latest turn. The callers check that `last` exists, so the ids are undefined only
  // if that turn has none.
  const prior = (kind: string) => ({
    prior: {
      turnId: last?.turnId,
      kind,
      citationNumbers: last?.sourceReferences.map(({ number }) => number),
    },
  });
  // The word boundary keeps "history" from counting as "hi".
  if (/^\s*(?:hello|hi\b|thank|안녕|고마)/i.test(question)) return { answer: replies.greeting[language] };
  if (/^\s*(?:submit|send|e-?mail)\b|제출해|보내 ?줘/i.test(question))
    return { intent: 'unavailable', answer: replies.cannotAct[language] };
  if (last && /that from|your source|출처/i.test(question)) return prior('source');
  if (last && /shorter|짧게/i.test(question)) return prior('edit');
  // Matches only a bare "explain this", with nothing to say what "this" is. "Explain this lecture"
  // doesn't match, and undefined sends it on to planOne's search.
  if (!/^\s*(?:explain (?:it|this|that)|(?:그거|이거) ?설명해 ?(?:줘|주세요))\W*$/i.test(question))
    return undefined;
  const task = language === 'ko' ? '강의를 설명해 주세요.' : 'Explain the lecture.';
  return {
    intent: 'clarification',
    clarification: { task, missing: 'material' },
    answer: replies.whichLecture[language],
  };
}

const records = (intent: string, ...tools: string[]) => ({ intent, evidence: 'course', tools });
/**
 * `more` comes last, so a caller can replace the default tools.
 */
const reading = (more: object) => ({
  intent: 'material',
  evidence: 'file',
  tools: ['search_materials'],
  ...more,
});

function planFacts(question: string) {
  const fact = (appFact: string) => ({ ...records('personal', 'read_courses'), appFact });
  const files = { intent: 'discovery', evidence: 'file', tools: ['find_files'] };
  const [, phrase] = /["“](.+?)["”]/.exec(question) ?? [];
  if (/who teaches|instructor|교수님?[은는이가]? ?누구/i.test(question)) return fact('course_instructors');
  if (/how many courses|수업[이은]? ?몇/i.test(question)) return fact('course_count');
  if (/(?:which|what|my) courses|수업 목록|무슨 수업/i.test(question)) return fact('course_list');
  // Needs a quoted phrase as well as the verb; without one the question falls through to the later
  // tests.
  if (phrase && /mention|contain|나오는|들어 ?있/i.test(question))
    return reading({ coverage: { kind: 'literal_scan', phrase, operation: 'list' } });
  if (/how many files|파일[이은]? ?몇/i.test(question)) return { ...files, appFact: 'file_count' };
  // Undefined hands the question to planMarks.
  if (!/^\s*(?:find|list)\b|찾아 ?줘|파일 목록/i.test(question)) return undefined;
  // What is left after the request words are removed is the query: "Find my Fourier slides."
  // leaves "Fourier slides" with spaces before it.
  return {
    ...files,
    fileQuery: question.replace(/\b(?:find|list|my|the|all)\b|찾아 ?줘|파일|목록|[.?]/gi, ''),
  };
}

type Files = PlannerInput['savedFileTitles'];

/** By its title, its week, or a word of its title next to "lecture". */
function namedFiles(question: string, files: Files): Files {
  const week = weekOf(question);
  // A full title in the question beats the week and the topic, and more than one file can match
  // this way.
  const byTitle = files.filter(({ title }) =>
    question.toLowerCase().includes(title.normalize().toLowerCase()),
  );
  if (byTitle.length) return byTitle;
  const candidates = files.filter(({ title }) => !week || weekOf(title) === week);
  // The word for "week" is removed first, so that it can't make a title seem close by itself.
  const byTopic = /lecture|slides|강의|주차/i.test(question)
    ? closest(question.replace(/week|주차/gi, ''), candidates, ({ title }) => title)
    : [];
  // A topic gives one file. A week without a topic match gives all files of that week, and with
  // neither the list is empty.
  return byTopic.length || !week ? byTopic.slice(0, 1) : candidates;
}

function planMarks(question: string, files: Files) {
  if (!/did I (?:write|underline|highlight|mark|note)|with my notes|필기|밑줄|형광펜|표시한/i.test(question))
    return undefined;
  const titles = namedFiles(question, files).map(({ title }) => title);
  // A request to summarise or explain named files needs their pages as well as the marks, so both
  // tools are planned. Any other question about marks reads the annotations alone.
  if (wantsAll.test(question) && titles.length) {
    const tools = ['search_materials', 'read_annotations'];
    return reading({ tools, coverage: { kind: 'named', titles, allContents: true } });
  }
  return reading({
    tools: ['read_annotations'],
    ...(titles.length > 0 && { coverage: { kind: 'named', titles } }),
  });
}

function planRecords({ question, savedRecordTitles }: PlannerInput) {
  const [examName] = exam.exec(question) ?? [];
  // An assignment's title may contain a word such as "quiz"; a question that quotes the title is
  // about the assignment, not an exam.
  const namesTask = savedRecordTitles.some(
    ({ kind, title }) => kind === 'assignment' && question.includes(title),
  );
  if (examName && !namesTask && /cover|범위/i.test(question)) {
    const scopeOnly = !/summar|prepare|정리|요약|준비/i.test(question);
    // The notice with the closest title tells which course the exam belongs to; with no match the
    // course list is empty.
    const [notice] = closest(examName, savedRecordTitles, ({ title }) => title);
    return {
      ...records('official'),
      courseIds: notice ? [notice.courseId] : [],
      coverage: { kind: 'exam', exam: examName, scopeOnly },
    };
  }
  const isAboutDates = /\bdue\b|deadline|revision|\bplan\b|\bwhen\b|마감|과제|계획|언제/i.test(question);
  // An exam's date is looked up in the notices, not the schedule: "When is the midterm?" is about
  // dates but has an exam name, so it reaches the announcements below.
  if (namesTask || (isAboutDates && !examName)) return records('personal', 'read_schedule');
  const isAboutNotices = examName || /announce|notice|survey|class|bring|room|공지|휴강|보강/i.test(question);
  return isAboutNotices ? records('official', 'search_announcements') : undefined;
}

/** A group such as "the last two". */
export function latestLectures(text: string) {
  if (!/\blast\b|latest|newest|최근|마지막/i.test(text)) return undefined;
  // A digit comes first, then a number word, then 1. "The last two" has no digit and finds index
  // 1, so it gives 2; with no word found, -1 + 1 is 0 and falls through to 1.
  const count =
    Number(/\d/.exec(text)?.[0]) || counts.findIndex((words) => new RegExp(words).test(text)) + 1 || 1;
  return { kind: 'subset', criteria: 'most recent lectures in course sequence', count, allContents: true };
}

function planReading({ question, hasSelectedImage, pendingRequest }: PlannerInput, files: Files): object {
  const titles = namedFiles(question, files).map(({ title }) => title);
  const [, english, korean] = /page (\d+)|(\d+) ?(?:쪽|페이지)/i.exec(question) ?? [];
  // Without a page, Number gives NaN, which becomes undefined; so does page 0.
  const physicalPage = Number(english ?? korean) || undefined;
  // A page number limits the request to that page, even if the question says "explain". A pending
  // request asks for everything, as a summary does.
  const allContents = !physicalPage && (wantsAll.test(question) || Boolean(pendingRequest));
  if (titles.length) return reading({ coverage: { kind: 'named', titles, physicalPage, allContents } });
  // latestFiles looks for "each course" in these criteria to pick one lecture per course.
  const ofEachCourse = { kind: 'subset', criteria: 'the latest lecture of each course', allContents: true };
  const coverage = latestLectures(question) ?? (/key concepts|핵심 개념/i.test(question) && ofEachCourse);
  // With nothing to cover, a selected image decides between reading pages and searching.
  return reading(coverage ? { coverage } : { tools: [hasSelectedImage ? 'read_pages' : 'search_materials'] });
}
