// The model writes an exam batch by batch. Only the papers and one batch's lectures are in memory at a time.
import { statSync } from 'node:fs';
import type { MockExamRequest } from '#contracts/mock-exams';
import type { PageText } from '#contracts/notes';
import { buildMockExamPrompt, examSectionInstruction } from '#core/prompts/exam';
import type { MockExamQuestion } from '#core/schemas/questions';
import type { LocalFiles } from '../../local/files.ts';
import { currentLanguage } from '../../local/request-context.ts';
import { bodyLimit } from '../../model/index.ts';
import type { StudyParts } from '../parts.ts';
import { addUsage, generateMockExamSet, noUsage, type TitledPdf } from '../practice/model-calls.ts';
import { downloadPdf } from '../sources.ts';
import { type Batch, planMockExamBatches } from './batches.ts';

/** In a request, three bytes of a file take four; the prompt, the schema and a correction need far less than 256 KiB. */
const MAX_BATCH_BYTES = ((bodyLimit - 2 ** 18) * 3) / 4;

interface ExamFile {
  title: string;
  pageCount: number;
  storagePath: string;
  /** Of a converted deck. */
  words?: PageText[];
}

interface ExamMaterial {
  lectures: ExamFile[];
  papers: ExamFile[];
}

export class ExamTooLargeError extends Error {}

const measure = (files: LocalFiles, pdfs: ExamFile[]) =>
  pdfs.map(({ pageCount, storagePath }) => ({
    pages: pageCount,
    bytes: statSync(files.documentPath(storagePath)).size,
  }));

const read = (files: LocalFiles, pdfs: ExamFile[]): Promise<TitledPdf[]> =>
  Promise.all(
    pdfs.map(async ({ storagePath, ...file }) => ({ ...file, pdf: await downloadPdf(files, storagePath) })),
  );

const inBatch = <Item>(items: Item[], { indices }: Batch) =>
  items.filter((_, index) => indices.includes(index));

/** Refuses before the first batch is paid for when a later one could not be sent. */
function planBatches(files: LocalFiles, material: ExamMaterial, { count, questionTypes }: MockExamRequest) {
  const [lectures, papers] = [measure(files, material.lectures), measure(files, material.papers)];
  const batches = planMockExamBatches(lectures, count, questionTypes);
  const bytesOf = (batch: Batch) =>
    [...inBatch(lectures, batch), ...papers].reduce((sum, { bytes }) => sum + bytes, 0);
  if (batches.some((batch) => bytesOf(batch) > MAX_BATCH_BYTES)) throw new ExamTooLargeError();
  return batches;
}

/** Each question's `sourceNumber` counts through all lectures of the exam. */
export async function writeExam(
  { files, model }: StudyParts,
  material: ExamMaterial,
  request: MockExamRequest,
) {
  const batches = planBatches(files, material, request);
  const papers = await read(files, material.papers);
  const exam = { instructions: '', questions: [] as MockExamQuestion[], usage: noUsage, model: '' };
  for (const batch of batches) {
    const sources = inBatch(material.lectures, batch);
    const share = { count: batch.count, questionTypes: batch.types };
    const prompt = buildMockExamPrompt({
      ...share,
      durationMinutes: request.durationMinutes,
      difficulty: request.difficulty,
      sources,
      paperCount: papers.length,
      language: request.language ?? currentLanguage(),
    });
    const set = await generateMockExamSet(model, {
      ...share,
      prompt: batches.length > 1 ? `${prompt}\n${examSectionInstruction}` : prompt,
      lectures: await read(files, sources),
      papers,
      sourcePageCounts: sources.map(({ pageCount }) => pageCount),
    });
    for (const question of set.questions) {
      const lecture = batch.indices[question.sourceNumber - 1] ?? 0;
      exam.questions.push({ ...question, sourceNumber: lecture + 1 });
    }
    exam.instructions ||= set.instructions;
    exam.usage = addUsage(exam.usage, set.usage);
    exam.model = set.model;
  }
  return exam;
}
