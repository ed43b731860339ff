export { ChatGPTAccess } from './access.ts';
export type { ChatGPTAuth } from './auth.ts';
export { ExchangeError, isInvalidGrant } from './identity.ts';
export { askModelApi } from './model-api.ts';
export { listModels, modelPreference } from './models.ts';
