import { useDeferredValue, useState } from 'react';
import * as m from '#messages';
import type { Flashcard } from '../../data/flashcards.ts';
import { useShortcutLabel } from '../../data/shortcuts.ts';
import { Button } from '../../kit/Button.tsx';
import { classes } from '../../kit/classes.ts';
import { StudyMarkdown } from '../../markdown/index.ts';
import styles from './review.module.css';
import { type FlashcardRating, knowCaption } from './schedule.ts';
import type { Session } from './session.ts';

interface FlashcardFaceProps {
  topic: string | null;
  text: string;
  footer?: string;
  isShown: boolean;
}

function FlashcardFace({ topic, text, footer, isShown }: FlashcardFaceProps) {
  return (
    <div className={styles.face} inert={!isShown} aria-hidden={!isShown}>
      <small title={topic ?? undefined}>{topic}</small>
      <StudyMarkdown disableLinks>{text}</StudyMarkdown>
      <small>{footer}</small>
    </div>
  );
}

interface RatingButtonProps {
  rating: FlashcardRating;
  count: number;
  caption: string;
  onRate(rating: FlashcardRating): void;
}

function RatingButton({ rating, count, caption, onRate }: RatingButtonProps) {
  const keys = useShortcutLabel(rating === 'know' ? 'card-known' : 'card-unknown');
  return (
    <button type="button" className={styles.rating} data-rating={rating} onClick={() => onRate(rating)}>
      <b>
        {rating === 'know' ? m.flashcards_know() : m.flashcards_dont_know()} <span>{count}</span>
      </b>
      <small>{caption}</small>
      <kbd aria-hidden>{keys}</kbd>
    </button>
  );
}

interface ReviewCardProps {
  card: Flashcard;
  session: Session;
  onFlip(): void;
  onShowHint(): void;
  onRate(rating: FlashcardRating): void;
  onJumpToPage(page: number): void;
}

/** Both faces share one cell, and so do the rows below them: nothing moves when the card is turned. */
export function ReviewCard({ card, session, onFlip, onShowHint, onRate, onJumpToPage }: ReviewCardProps) {
  const { showsBack, showsHint } = session;
  const { topic, hint, sourcePage: page } = card;
  // The next card's front doesn't wait for the formulas on its back.
  const back = useDeferredValue(card.back, '');
  // Until then, the animation for the way back mustn't run.
  const [hasTurned, setHasTurned] = useState(showsBack);
  if (showsBack && !hasTurned) setHasTurned(true);
  return (
    <>
      {/* The button lies under the faces, so that a screen reader reads them as text and not as its name. */}
      <div className={styles.card} data-flashcard data-turned={hasTurned ? showsBack : undefined}>
        <button
          type="button"
          aria-pressed={showsBack}
          aria-label={showsBack ? m.flashcards_show_front() : m.flashcards_show_back()}
          data-single-click
          onClick={onFlip}
        />
        <div className={styles.faces}>
          <FlashcardFace
            topic={topic}
            text={card.front}
            footer={m.flashcards_tap_to_reveal()}
            isShown={!showsBack}
          />
          <FlashcardFace topic={topic} text={back} isShown={showsBack} />
        </div>
      </div>
      <div className={styles.hint} inert={showsBack}>
        {hint && showsHint && <StudyMarkdown disableLinks>{hint}</StudyMarkdown>}
        {hint && !showsHint && (
          <Button variant="ghost" size="sm" onClick={onShowHint}>
            {m.flashcards_show_hint()}
          </Button>
        )}
      </div>
      {page && (
        <button
          type="button"
          className={classes('study-page-chip', styles.slide)}
          inert={!showsBack}
          onClick={() => onJumpToPage(page)}
        >
          {m.flashcards_source_slide({ page })}
        </button>
      )}
      <div className={styles.ratings} inert={!showsBack}>
        <RatingButton
          rating="dont_know"
          count={session.dontKnow}
          caption={m.flashcards_next_10_minutes()}
          onRate={onRate}
        />
        <RatingButton rating="know" count={session.know} caption={knowCaption(card.box)} onRate={onRate} />
      </div>
    </>
  );
}
