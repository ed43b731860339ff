/*
 * Reads and writes what belongs to the study of one document: notes, practice questions, usage
 * counts and question attempts. The functions share no state, but the attempts that are recorded
 * during practice are the rows from which the weak topics are computed later. A failed count is
 * thrown, whereas an attempt that could not be inserted is passed over.
 */
import { fromPlain } from '#contracts/failures';
import { dataOf } from '#contracts/local-client';
import type { QuestionType } from '#core/schemas/questions';
import { localClient } from './client.ts';

/** The notes of a style, or else the latest that have a text; with the pages that were marked since. */
export async function loadNotes(documentId: string, style?: string) {
  // The two queries do not depend on each other, so they run together. Only the data of the
  // annotations is taken: without it, the notes count as up to date.
  const [notes, { data: pages }] = await Promise.all([
    dataOf(
      localClient
        .from('document_notes')
        .select('status, content, error, style, updated_at')
        .eq('document_id', documentId)
        .in('style', style ? [style] : ['slide-by-slide', 'grouped-by-topic'])
        .order('updated_at', { ascending: false }),
    ),
    localClient
      .from('annotations')
      .select('page_no, updated_at')
      .eq('document_id', documentId)
      .order('page_no'),
  ]);
  // Rows come latest first, so the first match is the newest. A named style is returned even
  // without content, with its status and error; without a style, rows that have no text are
  // skipped.
  const found = notes.find(({ content }) => style || content);
  if (!found) return null;
  const { updated_at: madeAt, ...note } = found;
  // Notes made at 10:00, with page 2 marked at 9:00 and page 5 at 11:00, give [5]. A mark of the
  // very same moment does not count as later.
  const stalePages = (pages ?? [])
    .filter((page) => Date.parse(page.updated_at) > Date.parse(madeAt))
    .map((page) => page.page_no);
  return { ...note, stale: stalePages.length > 0, stalePages };
}

/**
 * A stored type that is not listed here, even an unknown one, becomes multiple_choice in
 * loadQuestions.
 */
const otherQuestionTypes = ['true_false', 'free_response', 'fill_blank'] as const;

export interface PracticeQuestion {
  id: string;
  stem: string;
  /**
   * Empty when the row holds no array.
   */
  options: string[];
  /** The letter of the right option, or the expected text. */
  answer: string;
  type: QuestionType;
  difficulty: string | null;
  topic: string | null;
  rationale: string | null;
  /** Written in the style of a past paper. */
  fromPaper: boolean;
}

export async function loadQuestions(documentId: string): Promise<PracticeQuestion[]> {
  const rows = await dataOf(
    localClient.from('generated_questions').select().eq('document_id', documentId).order('created_at'),
  );
  return rows.map((row) => ({
    id: row.id,
    stem: row.stem,
    options: Array.isArray(row.options) ? (row.options as string[]) : [],
    answer: row.answer,
    type: otherQuestionTypes.find((type) => type === row.question_type) ?? 'multiple_choice',
    difficulty: row.difficulty,
    topic: row.topic,
    rationale: row.rationale,
    fromPaper: row.source_paper_id !== null,
  }));
}

export async function countLlmUsage(documentId: string, feature: string, variant?: string): Promise<number> {
  // Asks for the exact count alone: with `head`, no rows are sent.
  const usage = localClient
    .from('llm_usage')
    .select('id', { count: 'exact', head: true })
    .eq('document_id', documentId)
    .eq('feature', feature);
  // Without a variant, the count covers all variants of the feature.
  const { count, error } = await (variant ? usage.eq('variant', variant) : usage);
  if (error) throw fromPlain(error);
  return count ?? 0;
}

interface QuestionAttempt {
  userId: string;
  documentId: string;
  questionId: string | null;
  topic: string | null;
  difficulty: string | null;
  correct: boolean;
  mode: string;
}

/** Only for the weak topics: a failure here must not interrupt the practice. */
export async function recordQuestionAttempt(attempt: QuestionAttempt): Promise<void> {
  // What remains in `outcome` already has the names of its columns, so it is inserted as it is.
  const { userId, documentId, questionId, ...outcome } = attempt;
  const insert = (question_id: string | null) =>
    localClient
      .from('question_attempts')
      .insert({ user_id: userId, document_id: documentId, question_id, ...outcome });
  // The question is gone when a set was finished while the page was being reloaded. Its topic still counts.
  if ((await insert(questionId)).error && questionId) await insert(null);
}

export interface WeakTopicStat {
  topic: string;
  attempts: number;
  correct: number;
  /**
   * From 0 to 1: 3 right answers in 4 attempts give 0.75.
   */
  accuracy: number;
}

/** The weakest first. */
export async function loadWeakTopics(documentId: string): Promise<WeakTopicStat[]> {
  const rows = await dataOf(
    localClient.from('question_attempts').select('topic, correct').eq('document_id', documentId),
  );
  // A null topic becomes an empty array, which flatMap drops, so attempts without a topic appear
  // in no statistic.
  const topics = new Set(rows.flatMap(({ topic }) => topic ?? []));
  const stats = [...topics].map((topic) => {
    // Never empty, since each topic was taken from one of these rows; the division below relies on
    // that.
    const attempts = rows.filter((row) => row.topic === topic);
    const correct = attempts.filter((row) => row.correct).length;
    return { topic, attempts: attempts.length, correct, accuracy: correct / attempts.length };
  });
  return stats.sort((one, other) => one.accuracy - other.accuracy);
}
