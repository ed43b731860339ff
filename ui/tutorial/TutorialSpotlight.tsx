import { useNavigate } from '@tanstack/react-router';
import { useCallback, useRef, useState } from 'react';
import { type ActiveTutorialStep, NEXT_STEP } from '#shared/tutorial';
import { announce } from '../data/events.ts';
import { destinations, usePlace } from '../shell/index.ts';
import { useTutorial } from './context.ts';
import { type Edges, placeCard, spotlightHole } from './placement.ts';
import { ALL_STOPS, isLastPhase, resolveTutorialStop, type Stop } from './stops.ts';
import { TutorialCoachmark } from './TutorialCoachmark.tsx';
import { useTarget } from './target.ts';
import styles from './tutorial.module.css';

function Dimming({ around: { top, right, bottom, left } }: { around: Edges }) {
  const height = Math.max(0, bottom - top);
  return (
    <>
      <div className={styles.dim} style={{ top: 0, height: top }} />
      <div className={styles.dim} style={{ top: bottom }} />
      <div className={styles.dim} style={{ top, height, width: left }} />
      <div className={styles.dim} style={{ top, height, left: right }} />
    </>
  );
}

function Spotlight({ stop, onAction }: { stop: Stop; onAction(): void }) {
  const sighting = useTarget(stop);
  const [cardHeight, setCardHeight] = useState(220);
  // Once only: a card that comes back after a dialog leaves the focus where the dialog returned it.
  const wantsFocus = useRef(true);

  const attachCard = useCallback(
    (card: HTMLElement) => {
      // Where the student is to do something first, they may be typing already.
      const isFree = stop.action || document.activeElement === document.body;
      if (wantsFocus.current && isFree) card.focus({ preventScroll: true });
      wantsFocus.current = false;
      const measure = () => setCardHeight(card.offsetHeight);
      const sizes = new ResizeObserver(measure);
      measure();
      sizes.observe(card);
      return () => sizes.disconnect();
    },
    [stop],
  );

  if (!sighting) return null;
  const { target, workArea, view } = sighting;
  const hole = spotlightHole(stop, target, view);
  const { top, right, bottom, left } = hole;
  return (
    <>
      <Dimming around={workArea ?? hole} />
      <div
        className={styles.ring}
        data-flush={stop.flushSpotlight}
        data-in-work-area={!!workArea}
        style={{ top, left, height: Math.max(0, bottom - top), width: right - left }}
      />
      <TutorialCoachmark
        ref={attachCard}
        stop={stop}
        style={placeCard(stop, target, view, cardHeight)}
        onAction={onAction}
      />
    </>
  );
}

/** Leads through the stops of one step. Another step needs another one (`key`). */
export function TutorialSpotlight({ step }: { step: ActiveTutorialStep }) {
  const { advance } = useTutorial();
  const navigate = useNavigate();
  const [phase, setPhase] = useState(0);
  const stop = resolveTutorialStop(step, phase, usePlace().screen);

  function leave({ reveals, leadsTo }: Stop) {
    if (reveals) announce(reveals);
    if (leadsTo) navigate(destinations[leadsTo].link);
    else if (isLastPhase(step, phase)) advance(NEXT_STEP[step]);
    else setPhase(phase + 1);
  }

  return (
    <div className={styles.layer} aria-live="polite">
      {stop && <Spotlight key={ALL_STOPS.indexOf(stop)} stop={stop} onAction={() => leave(stop)} />}
    </div>
  );
}
