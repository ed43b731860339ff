// Older exams hold their formulas and code as plain prose. The model tells which is which; it may change nothing.
import * as z from 'zod/mini';
import type { ServiceAnswer } from '#contracts/services';
import type { Row } from '#contracts/tables';
import { MOCK_EXAM_PROMPT_VERSION } from '#core/prompts/exam';
import { examFormattingInstruction } from '#core/prompts/exam-formatting';
import * as m from '#messages';
import { renderSegment, splitField } from '#shared/rich-content';
import type { Model } from '../../model/index.ts';
import type { StudyParts } from '../parts.ts';
import { questionsOf } from '../procedures.ts';
import { reportFailure } from '../replies.ts';
import { recordLlmUsage } from '../usage.ts';

const RICH_CONTENT_UPGRADE_SUFFIX = '+rich-content-v1';

export const hasMockExamRichContent = (version: string | null) =>
  version === MOCK_EXAM_PROMPT_VERSION || Boolean(version?.endsWith(RICH_CONTENT_UPGRADE_SUFFIX));

interface Field {
  id: string;
  text: string;
}

const classificationSchema = z.object({
  id: z.string(),
  segments: z.array(
    z.object({
      kind: z.enum(['text', 'math', 'code']),
      content: z.string().check(z.minLength(1)),
      display: z.optional(z.boolean()),
      language: z.optional(z.string()),
    }),
  ),
});

/** Every text of an exam as `change` returns it. Choice letters and fill-in answers are compared, so they stay. */
function mapTexts(
  exam: Row<'mock_exams'>,
  questions: Row<'mock_exam_questions'>[],
  change: (field: Field) => string,
) {
  return {
    instructions: exam.instructions ? change({ id: 'exam:instructions', text: exam.instructions }) : null,
    questions: questions.map(({ id, question_type, stem, options, rationale, answer }) => {
      const changed = (name: string, text: string) => change({ id: `question:${id}:${name}`, text });
      return {
        id,
        stem: changed('stem', stem),
        options: (options as string[]).map((option, index) => changed(`option:${index}`, option)),
        rationale: rationale ? changed('rationale', rationale) : null,
        answer: question_type === 'free_response' ? changed('answer', answer) : answer,
      };
    }),
  };
}

/** The prose of a field, outside what is code or a formula already. */
const candidatesOf = (field: Field): Field[] =>
  splitField(field).flatMap(({ candidateId: id, content: text }) => (id ? { id, text } : []));

/** By candidate id. The schema has checked their number, so none is missing if none is unknown or comes twice. */
function markupOf(candidates: Field[], classifications: z.infer<typeof classificationSchema>[]) {
  const markup = new Map<string | null, string>();
  for (const { id, segments } of classifications) {
    const candidate = candidates.find((expected) => expected.id === id);
    if (!candidate || markup.has(id)) throw new Error('Invalid rich-content classification');
    if (segments.map(({ content }) => content).join('') !== candidate.text) {
      throw new Error('Rich-content formatting changed exam text');
    }
    markup.set(id, segments.map(renderSegment).join(''));
  }
  return markup;
}

function classify(model: Model, candidates: Field[]) {
  return model.generateObject({
    schema: z.object({ fields: z.array(classificationSchema).check(z.length(candidates.length)) }),
    system: examFormattingInstruction,
    prompt: JSON.stringify(candidates),
  });
}

async function upgrade({ database, model }: StudyParts, exam: Row<'mock_exams'>): Promise<void> {
  const questions = questionsOf(database, exam.id);
  const candidates: Field[] = [];
  mapTexts(exam, questions, (field) => {
    candidates.push(...candidatesOf(field));
    return field.text;
  });
  const answer = candidates.length ? await classify(model, candidates) : undefined;
  const markup = markupOf(candidates, answer?.object.fields ?? []);
  const formatted = mapTexts(exam, questions, (field) =>
    splitField(field)
      .map(({ candidateId, content }) => markup.get(candidateId) ?? content)
      .join(''),
  );

  database.durably(() => {
    for (const { id, ...texts } of formatted.questions) database.update('mock_exam_questions', id, texts);
    database.update('mock_exams', exam.id, {
      instructions: formatted.instructions,
      prompt_version: (exam.prompt_version || 'mock-exam-legacy') + RICH_CONTENT_UPGRADE_SUFFIX,
    });
  });
  if (answer?.usage.inputTokens || answer?.usage.outputTokens) {
    const use = { documentId: null, feature: 'exam_questions', variant: 'mock_exam_format_upgrade' } as const;
    recordLlmUsage(database, { ...use, model: answer.response.modelId, ...answer.usage });
  }
}

export async function upgradeMockExamRichContent(
  parts: StudyParts,
  { examId }: { examId: string },
): Promise<ServiceAnswer<'lib/mock-exams:upgradeMockExamRichContent'>> {
  try {
    const exam = parts.database.find('mock_exams', examId);
    if (!exam) return { error: m.mock_exam_err_not_found() };
    if (exam.status !== 'ready') return { error: m.mock_exam_err_not_ready() };
    if (!hasMockExamRichContent(exam.prompt_version)) await upgrade(parts, exam);
    return { ok: true };
  } catch (error) {
    return { error: reportFailure(error, m.mock_exam_err_format()) };
  }
}
