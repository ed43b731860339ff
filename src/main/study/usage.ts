import type { LocalDatabase } from '../local/database/index.ts';

/** US dollars for a million tokens. A ChatGPT plan is paid for already, so its models cost nothing here. */
const PRICES = new Map([
  ['gemini-3-flash-preview', { input: 0.5, output: 3 }],
  ['gemini-3.1-flash-lite', { input: 0.25, output: 1.5 }],
  ['gemini-3.1-flash-lite-preview', { input: 0.25, output: 1.5 }],
  ['gemini-3.5-flash', { input: 1.5, output: 9 }],
  ['gemini-2.5-flash-lite', { input: 0.1, output: 0.4 }],
]);

interface LlmUsage {
  /** Null for a use that spans documents. */
  documentId: string | null;
  feature: 'notes' | 'flashcards' | 'questions' | 'exam_questions' | 'chat';
  variant?: string;
  model: string;
  inputTokens: number;
  outputTokens: number;
}

function costUsd(model: string, inputTokens: number, outputTokens: number): number {
  const price = PRICES.get(model);
  return price ? (inputTokens * price.input + outputTokens * price.output) / 1_000_000 : 0;
}

/** Never fails: the record must not cost the student the material that it counts. */
export function recordLlmUsage(database: LocalDatabase, usage: LlmUsage): void {
  const { documentId, feature, variant = null, model, inputTokens, outputTokens } = usage;
  try {
    database.mutate('llm_usage', {
      user_id: database.userId,
      document_id: documentId,
      feature,
      variant,
      model,
      input_tokens: inputTokens,
      output_tokens: outputTokens,
      cost_usd: costUsd(model, inputTokens, outputTokens),
    });
  } catch (error) {
    console.error('Could not record the use of a model:', error);
  }
}
