import { type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import type { DeckSize } from '#contracts/practice';
import * as m from '#messages';
import { useNow } from '../../data/clock.ts';
import { useWindowEvent } from '../../data/events.ts';
import type { Flashcard } from '../../data/flashcards.ts';
import { useStore } from '../../data/store.ts';
import { hasChatGpt } from '../../kit/chatgpt-gate.ts';
import { questionAndConsequence, useConfirmation } from '../../kit/confirmation.tsx';
import { useFocusAfterChange } from '../../kit/focus.ts';
import { LoadFailure } from '../../kit/Notice.tsx';
import { Waiting } from '../../kit/Waiting.tsx';
import { StudyArtifactHeader, StudyWorkingIndicator } from '../../material/index.ts';
import type { ToolProps } from '../tools/inputs.ts';
import { CardEditorDialog } from './CardEditorDialog.tsx';
import { DeckDialog } from './DeckDialog.tsx';
import { DeckList } from './DeckList.tsx';
import type { DeckActions } from './DeckMenu.tsx';
import { type FlashcardDeck, groupCardsIntoDecks, regenerateDeckSize } from './decks.ts';
import { downloadDeck } from './export.ts';
import { FlashcardReview } from './FlashcardReview.tsx';
import styles from './flashcards.module.css';
import { cardsOf, type LectureCards } from './lecture-cards.ts';

/** What the student can do with decks and cards, and the dialogs that it takes. */
function useDeckActions(store: LectureCards, { sourceRef }: ToolProps, body: RefObject<HTMLElement | null>) {
  const { ask, dialog: confirmation } = useConfirmation();
  const [size, setSize] = useState<DeckSize>(25);
  const [naming, setNaming] = useState<{ open: boolean; deck?: FlashcardDeck }>({ open: false });
  const [editing, setEditing] = useState<{ open: boolean; deck?: FlashcardDeck; card?: Flashcard }>({
    open: false,
  });

  function confirm(words: string, confirmLabel: string, run: () => unknown) {
    ask({ ...questionAndConsequence(words), confirmLabel, destructive: true, run, focusAfter: body });
  }

  const actions: DeckActions = {
    create: async () => (await hasChatGpt()) && setNaming({ open: true }),
    open: (deck) => store.open(deck?.id),
    rename: (deck) => setNaming({ open: true, deck }),
    download: (deck, format) => downloadDeck(deck, format, sourceRef.current?.title),
    regenerate: (deck) =>
      confirm(m.flashcards_replace_confirm(), m.flashcards_regenerate_deck(), () =>
        store.generate(sourceRef, deck, regenerateDeckSize(deck.cards.length)),
      ),
    delete: (deck) =>
      confirm(
        m.flashcards_delete_deck_confirm({ title: deck.title, count: deck.cards.length }),
        m.flashcards_delete_deck(),
        () => store.deleteDeck(deck),
      ),
    editCard: (deck, card) => setEditing({ open: true, deck, card }),
    deleteCard: (card) =>
      confirm(m.flashcards_delete_card_confirm(), m.flashcards_delete_card(), () => store.deleteCard(card)),
  };

  function name(title: string, chosenSize: DeckSize) {
    setNaming({ ...naming, open: false });
    if (naming.deck) return void store.renameDeck(naming.deck, title);
    setSize(chosenSize);
    store.generate(sourceRef, { id: crypto.randomUUID(), title }, chosenSize);
  }

  // Its page may get another number while it is being edited.
  const card = store.state.cards?.find(({ id }) => id === editing.card?.id) ?? editing.card;
  const dialogs = (
    <>
      {confirmation}
      <DeckDialog
        open={naming.open}
        onOpenChange={(open) => setNaming({ ...naming, open })}
        finalFocus={() => (store.state.progress ? body.current : true)}
        renamedTitle={naming.deck?.title}
        initialSize={size}
        onSubmit={name}
      />
      <CardEditorDialog
        open={editing.open}
        onOpenChange={(open) => setEditing({ ...editing, open })}
        card={card}
        id={card?.id ?? editing.deck?.id ?? ''}
        pageCount={sourceRef.current?.doc.pageCount ?? 100}
        onSave={async (draft) => !!editing.deck && store.saveCard(editing.deck, card, draft)}
      />
    </>
  );
  return { actions, dialogs };
}

export function FlashcardsPanel(tool: ToolProps) {
  const store = cardsOf(tool);
  const { cards, openDeckId, progress, error } = useStore(store);
  // Cards come due while the panel stays open.
  const endOfMinute = useNow().getTime() + 59_999;
  const decks = useMemo(
    () => cards && groupCardsIntoDecks(cards, new Date(endOfMinute)),
    [cards, endOfMinute],
  );
  const deck = decks?.find(({ id }) => id === openDeckId);
  const body = useRef<HTMLDivElement>(null);
  const { actions, dialogs } = useDeckActions(store, tool, body);
  useEffect(() => store.enter(), [store]);
  useWindowEvent('desktop:pages-moved', (id) => {
    if (id === tool.documentId) store.enter();
  });
  useFocusAfterChange(body, progress ? 'generating' : deck && `${deck.id}:${deck.cards.length}`);

  function withoutCards() {
    if (progress) return <StudyWorkingIndicator label={progress} />;
    if (!error) return <Waiting label={m.flashcards_loading()} />;
    return (
      <LoadFailure onRetry={store.enter} className={styles.failure}>
        {error}
      </LoadFailure>
    );
  }

  function screen() {
    if (deck && !progress) {
      const onRate = store.rate.bind(store);
      return (
        <FlashcardReview
          key={deck.id}
          {...{ store, deck, actions, body, onRate }}
          onJumpToPage={tool.jumpToPage}
        />
      );
    }
    if (decks && !progress) return <DeckList {...{ decks, error, actions, body }} />;
    return (
      <>
        <StudyArtifactHeader />
        <div ref={body} tabIndex={-1} className={styles.body}>
          {withoutCards()}
        </div>
      </>
    );
  }

  return (
    <>
      {screen()}
      {dialogs}
    </>
  );
}
