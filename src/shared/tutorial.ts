export const ACTIVE_TUTORIAL_STEPS = [
  'library_intro',
  'upload_document',
  'open_document',
  'generate_notes',
  'study_tools',
] as const;

export const TUTORIAL_STEPS = [...ACTIVE_TUTORIAL_STEPS, 'completed', 'skipped'] as const;

export type ActiveTutorialStep = (typeof ACTIVE_TUTORIAL_STEPS)[number];
export type TutorialStep = (typeof TUTORIAL_STEPS)[number];

export const NEXT_STEP: Record<ActiveTutorialStep, TutorialStep> = {
  library_intro: 'upload_document',
  upload_document: 'open_document',
  open_document: 'generate_notes',
  generate_notes: 'study_tools',
  study_tools: 'completed',
};

export const isTutorialStep = (value: unknown): value is TutorialStep =>
  TUTORIAL_STEPS.some((step) => step === value);

export const isActiveTutorialStep = (step: TutorialStep): step is ActiveTutorialStep => step in NEXT_STEP;

/** A stored step that we don't know must not trap the student in the tutorial. */
export const normalizeTutorialStep = (value: unknown): TutorialStep =>
  isTutorialStep(value) ? value : 'skipped';

export function canAdvanceTutorial(from: TutorialStep, to: TutorialStep): boolean {
  return isActiveTutorialStep(from) && (to === 'skipped' || to === NEXT_STEP[from]);
}
