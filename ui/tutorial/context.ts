import { createContext, use } from 'react';
import type { TutorialStep } from '#shared/tutorial';

interface Tutorial {
  step: TutorialStep;
  saving: boolean;
  /** Ignored while another step is being saved. */
  advance(to: TutorialStep): void;
  skip(): void;
}

export const TutorialContext = createContext<Tutorial>({
  step: 'skipped',
  saving: false,
  advance() {},
  skip() {},
});

export const useTutorial = () => use(TutorialContext);
