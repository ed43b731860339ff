export { withCitationRepair } from './citation-repair.ts';
export { CitationValidationError, outsideEvidence } from './error.ts';
export {
  citationMarker,
  citedHandles,
  formatAssistantCitations,
  generalAnswerPreview,
  joinAssistantAnswers,
  numberMarker,
  singleReferences,
  withoutUnusedCitations,
} from './format.ts';
export { plainLanguage } from './language.ts';
export {
  announcementCitations,
  createSourceRegistry,
  type RecordPayloads,
  registryEntries,
} from './registry.ts';
