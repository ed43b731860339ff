import { Plus } from 'lucide-react';
import type { Ref } from 'react';
import * as m from '#messages';
import { Button } from '../../kit/Button.tsx';
import { Meter } from '../../kit/Choice.tsx';
import { DropdownMenuItem } from '../../kit/Menu.tsx';
import { Notice } from '../../kit/Notice.tsx';
import { ListRow } from '../../kit/Page.tsx';
import { StudyArtifactHeader, StudySetupCard } from '../../material/index.ts';
import { type DeckActions, DeckMenu } from './DeckMenu.tsx';
import type { FlashcardDeck } from './decks.ts';
import styles from './flashcards.module.css';

function DeckRow({ deck, actions }: { deck: FlashcardDeck; actions: DeckActions }) {
  const { title, cards, dueCount, masteredPercent: percent } = deck;
  const summary =
    cards.length === 1
      ? m.flashcards_deck_summary_one({ percent })
      : m.flashcards_deck_summary({ count: cards.length, percent });
  const name = (
    <button type="button" title={title} className={styles.deckName} onClick={() => actions.open(deck)}>
      {title}
    </button>
  );
  const deleteRow = (
    <DropdownMenuItem variant="destructive" onSelect={() => actions.delete(deck)}>
      {m.flashcards_delete_deck()}
    </DropdownMenuItem>
  );
  const end = (
    <>
      <Meter label={summary} percent={percent} />
      <span className={styles.due} data-due={dueCount > 0}>
        {dueCount > 0 ? m.flashcards_due_count({ count: dueCount }) : m.flashcards_nothing_due()}
      </span>
      <DeckMenu deck={deck} actions={actions} last={deleteRow}>
        <DropdownMenuItem onSelect={() => actions.open(deck)}>{m.flashcards_study_deck()}</DropdownMenuItem>
        <DropdownMenuItem onSelect={() => actions.rename(deck)}>
          {m.flashcards_rename_deck()}
        </DropdownMenuItem>
      </DeckMenu>
    </>
  );
  return <ListRow name={name} detail={summary} end={end} className={styles.deck} />;
}

function FirstDeck({ error, onCreate }: { error?: string; onCreate(): void }) {
  return (
    <>
      {error && (
        <Notice failed className={styles.failure}>
          {error}
        </Notice>
      )}
      <StudySetupCard
        title={m.flashcards_setup_title()}
        description={m.flashcards_setup_description()}
        hint={m.flashcards_setup_hint()}
      >
        <Button onClick={onCreate}>{m.flashcards_create_first_deck()}</Button>
      </StudySetupCard>
    </>
  );
}

interface DeckListProps {
  decks: FlashcardDeck[];
  error?: string;
  actions: DeckActions;
  body: Ref<HTMLDivElement>;
}

export function DeckList({ decks, error, actions, body }: DeckListProps) {
  const hasDecks = decks.length > 0;
  const newDeck = (
    <Button variant="ghost" size="xs" onClick={actions.create}>
      <Plus />
      {m.flashcards_new_deck()}
    </Button>
  );
  return (
    <>
      <StudyArtifactHeader
        context={hasDecks && <h2 className={styles.heading}>{m.flashcards_decks_title()}</h2>}
        actions={hasDecks && newDeck}
      />
      <div
        ref={body}
        tabIndex={-1}
        className={styles.body}
        data-scroll-memory="FlashcardsPanel"
        data-scroll-ready={hasDecks}
      >
        {hasDecks ? (
          <div className={styles.decks}>
            <p>{m.flashcards_decks_description()}</p>
            {decks.map((deck) => (
              <DeckRow key={deck.id} deck={deck} actions={actions} />
            ))}
          </div>
        ) : (
          <FirstDeck error={error} onCreate={actions.create} />
        )}
      </div>
    </>
  );
}
