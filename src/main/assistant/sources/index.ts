// Everything that an answer can be made from. Nothing here calls a model.
export { type AnnotationEvidence, marksOnPage, readAssistantAnnotations } from './annotations.ts';
export { assistantAnnouncements, officialRecords } from './announcements.ts';
export { assistantAssignments } from './assignments.ts';
export { withoutCopies } from './copies.ts';
export { filesOfCourses, recordsOfCourses } from './course-contents.ts';
export {
  type AssistantFacts,
  assistantAppFacts,
  assistantSchedule,
  coursesOfFiles,
  filteredSchedule,
  readableCourses,
} from './facts.ts';
export {
  holdsText,
  localAssistantSources,
  matchAssistantFiles,
  type ReadingOptions,
  typedNotes,
} from './files.ts';
export { instructorAnswer, readCourseProfiles } from './instructors.ts';
export { isUnopenedOffice } from './office-texts.ts';
export {
  findPrintedPage,
  OriginalPageUnavailable,
  outsideFile,
  selectDocumentPages,
} from './page-choice.ts';
export {
  cutPages,
  type OriginalPageBundle,
  type OriginalPageImage,
  type PageRequest,
  readOriginalPages,
  readStoredPdf,
  renderOriginalPages,
} from './pages.ts';
export type { SourceParts } from './parts.ts';
export { isPicture, nearestPictures, picturePages, printedText } from './picture-pages.ts';
export { assistantEventEvidence, isReadable } from './records.ts';
export {
  ANNOUNCEMENT_BONUS,
  newestFirst,
  passageOf,
  type RetrievalHit,
  retrieve,
  searchMaterials,
  termFinder,
  termsOf,
} from './retrieval.ts';
export {
  type AssistantSource,
  distinctSources,
  documentIdOf,
  documentSource,
  documentSourceId,
  type EvidencePassage,
  markedPages,
  recordUrl,
  supersededDocumentIds,
} from './source.ts';
export { TextIndex } from './text-index.ts';
