// The one gate that every call of a model goes through.
export { prepareAIContext } from './account.ts';
export { generateObject } from './generate-object.ts';
export { partialJsonString, structuredJsonHeader } from './json-text.ts';
export type { GenerationMessage, GenerationOptions, GenerationResult } from './options.ts';
export { streamText } from './stream-text.ts';
export { restoreOptionalNulls } from './strict-schema.ts';
