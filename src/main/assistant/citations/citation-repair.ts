import { citationRepair } from '#core/prompts/assistant/answer-policy';
import { CitationValidationError } from './error.ts';

/** When the references of the first answer are refused, asks once more and says what was wrong. */
export async function withCitationRepair<Draft, Answer>(
  generate: (repair?: string) => Promise<Draft>,
  validate: (draft: Draft) => Answer,
  signal: AbortSignal,
): Promise<Answer> {
  async function draft(repair?: string) {
    signal.throwIfAborted();
    const written = await generate(repair);
    signal.throwIfAborted();
    return written;
  }

  const first = await draft();
  try {
    return await validate(first);
  } catch (error) {
    if (!(error instanceof CitationValidationError)) throw error;
    return validate(await draft(`${error.message} ${citationRepair}`));
  }
}
