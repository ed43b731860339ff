import type { ChatGPTModel } from './settings.ts';

const preferredModel = 'gpt-6-luna';

/** The student's choice while it is offered, else the model that suits study best. Empty without models. */
export function selectStudyModel(models: ChatGPTModel[], savedId?: string | null): string {
  const model =
    models.find(({ id }) => id === savedId) ??
    models.find(({ id }) => id === preferredModel) ??
    models.find(({ id, name }) => /(^|[-\s])terra($|[-\s])/i.test(`${id} ${name}`)) ??
    models.find(({ id }) => /mini|nano|lite|luna/i.test(id)) ??
    models[0];
  return model?.id ?? '';
}

/** Only these models are known to take a reasoning effort. */
export function studyReasoning(modelId: string): { effort: 'low' } | undefined {
  return /^(gpt-5\.6-terra|gpt-5\.6-luna|gpt-6-luna)($|-)/.test(modelId) ? { effort: 'low' } : undefined;
}
