import { lazy, type ReactNode, Suspense, useRef, useState } from 'react';
import * as m from '#messages';
import { canAdvanceTutorial, isActiveTutorialStep, type TutorialStep } from '#shared/tutorial';
import { advanceTutorialStep } from '../data/tutorial.ts';
import { toast } from '../kit/toast.tsx';
import { TutorialContext } from './context.ts';

// Most starts never show it.
const TutorialSpotlight = lazy(async () => ({
  default: (await import('./TutorialSpotlight.tsx')).TutorialSpotlight,
}));

interface TutorialProviderProps {
  userId: string | undefined;
  initialStep: TutorialStep;
  children: ReactNode;
}

export function TutorialProvider({ userId, initialStep, children }: TutorialProviderProps) {
  const [step, setStep] = useState(userId ? initialStep : 'skipped');
  const [saving, setSaving] = useState(false);
  // Read by `advance`, since a caller may still hold the `advance` of an earlier render.
  const latest = useRef({ step, saving });

  async function advance(to: TutorialStep) {
    const { step: from, saving } = latest.current;
    // The student may have gone on while an upload or the notes took their time.
    if (saving || !canAdvanceTutorial(from, to)) return;
    latest.current.saving = true;
    setSaving(true);
    const answer = await advanceTutorialStep({ data: { from, to } }).catch(() => null);
    const stored = answer && 'step' in answer ? answer.step : null;
    if (!stored) toast.error(m.tutorial_save_error());
    latest.current = { step: stored ?? from, saving: false };
    setStep(stored ?? from);
    setSaving(false);
  }

  const tutorial = { step, saving, advance, skip: () => advance('skipped') };
  return (
    <TutorialContext value={tutorial}>
      {children}
      <Suspense>{isActiveTutorialStep(step) && <TutorialSpotlight key={step} step={step} />}</Suspense>
    </TutorialContext>
  );
}
