import * as z from 'zod/mini';
import type { Meeting } from '#core/schemas/meetings';
import type { UniversityCode } from '#core/schemas/universities';
import type { TutorialStep } from '#shared/tutorial';
import { localeSchema, textOf } from './fields.ts';

export const serviceRequestSchema = z.strictObject({
  id: textOf(0, 100),
  data: z.optional(z.unknown()),
  locale: localeSchema,
});

export type ServiceRequest = z.infer<typeof serviceRequestSchema>;

export interface LocalProfile {
  id: string;
  email: null;
  name: string;
  avatarUrl: null;
  onboardedAt: string | null;
  universityId: string | null;
  theme: string;
  tutorialStep: string;
}

/** An expected failure, in the request's language. */
export interface ServiceFailure {
  error: string;
}

export interface TimetableCourse {
  id: string;
  title: string;
  color: string | null;
  /** Null for a course added by hand. */
  catalogCourseId: string | null;
  catalogSectionId: string | null;
  inTimetable: boolean;
  meetings: Meeting[];
}

export interface TimetableView {
  termId: string;
  termLabel: string;
  timetableId: string;
  courses: TimetableCourse[];
}

export interface MockExamListItem {
  id: string;
  title: string;
  status: string;
  questionCount: number;
  durationMinutes: number;
  createdAt: string;
  sourceTitles: string[];
  latestRun: {
    status: string;
    timed: boolean;
    submittedAt: string | null;
    correctCount: number | null;
    gradableCount: number | null;
  } | null;
}

type Outcome<Result = unknown> = ({ ok: true } & Result) | ServiceFailure;

/** Answers that it isn't available yet, whatever it is given. */
interface Unavailable {
  data: unknown;
  answer: ServiceFailure;
}

/** What each local service takes and answers. A `termId` is a term's key ("2026-fall") or its row's id. */
export interface Services {
  'profile:get': { data: undefined; answer: LocalProfile };
  'lib/onboarding:setUniversity': { data: { universityCode: UniversityCode }; answer: Outcome };
  'lib/onboarding:completeOnboarding': { data: undefined; answer: Outcome };
  'lib/theme:saveThemePreference': { data: { theme: string }; answer: Outcome };
  'lib/tutorial:advanceTutorialStep': {
    data: { from: TutorialStep; to: TutorialStep };
    answer: Outcome<{ step: TutorialStep }>;
  };
  'lib/timetable:getTimetable': {
    data: { termId?: string } | undefined;
    answer: TimetableView | ServiceFailure | null;
  };
  'lib/timetable:addManualCourse': {
    data: { title: string; color?: string; termId?: string; meetings: Meeting[] };
    answer: Outcome<{ course: TimetableCourse }>;
  };
  'lib/timetable:addCatalogCourse': { data: unknown; answer: ServiceFailure };
  'lib/timetable:updateCourseColor': { data: { courseId: string; color: string }; answer: Outcome };
  'lib/timetable:removeCourse': { data: { courseId: string }; answer: Outcome };
  'lib/notes:generateNotes': Unavailable;
  'lib/questions:generateQuestions': Unavailable;
  'lib/flashcards:generateFlashcards': Unavailable;
  'lib/mock-exams:listMockExams': { data: undefined; answer: Outcome<{ exams: MockExamListItem[] }> };
  'lib/mock-exams:createMockExam': Unavailable;
  'lib/mock-exams:loadMockExam': Unavailable;
  'lib/mock-exams:upgradeMockExamRichContent': Unavailable;
  'lib/mock-exams:revealMockExamAnswers': Unavailable;
  'lib/mock-exams:startMockExam': Unavailable;
  'lib/mock-exams:saveMockExamAnswer': Unavailable;
  'lib/mock-exams:submitMockExam': Unavailable;
  'lib/mock-exams:gradeMockExamWritten': Unavailable;
}

export type ServiceId = keyof Services;
