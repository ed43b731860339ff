export { AnswerChoiceButton, AnswerChoices, letterAt } from './AnswerChoiceButton.tsx';
export { answerMarkdown, isFormulaOrCode, optionMarkdown } from './answer-markdown.ts';
export { downloadBlob } from './download.ts';
export { exportStudyPdf } from './export-pdf/index.ts';
export { defaultGenerationLanguage, GenerationLanguageSelect } from './GenerationLanguageSelect.tsx';
export {
  difficultyLabels,
  difficultyWord,
  paperPagesText,
  QuestionTypeChips,
  questionTypeLabels,
} from './question-settings.tsx';
export { SaveAsPdfButton } from './SaveAsPdfButton.tsx';
export { SettingsSummaryChip } from './SettingsSummaryChip.tsx';
export { StudyArtifactHeader, StudyArtifactTitle } from './StudyArtifactHeader.tsx';
export { StudySettingsSheet } from './StudySettingsSheet.tsx';
export { StudySetupCard } from './StudySetupCard.tsx';
export { StudyWorkingIndicator } from './states.tsx';
