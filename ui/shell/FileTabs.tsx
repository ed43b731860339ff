import { useNavigate } from '@tanstack/react-router';
import { useEffect, useState } from 'react';
import * as z from 'zod/mini';
import { useDocumentNames } from '../data/document-names.ts';
import { readSession, writeSession } from '../data/session.ts';
import { toastFailure } from '../kit/toast.tsx';
import { FileTabBar } from './FileTabBar.tsx';
import { saveBeforeLeaving } from './leave-guard.ts';

function neighbourTabId(ids: string[], closed: string): string | undefined {
  const place = ids.indexOf(closed);
  return ids[place + 1] ?? ids[place - 1];
}

const idsSchema = z.catch(z.array(z.string()), []);

/** Remembers the opened documents for as long as the program runs, and shows them while one is open. */
export function FileTabs({ documentId }: { documentId?: string }) {
  const navigate = useNavigate();
  const [opened, setOpened] = useState(() => z.parse(idsSchema, readSession('tabs')));
  useEffect(() => writeSession('tabs', opened), [opened]);
  const [lastShown, setLastShown] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  const names = useDocumentNames(opened, toastFailure);

  if (documentId !== lastShown) {
    setLastShown(documentId);
    if (documentId && !opened.includes(documentId)) setOpened([...opened, documentId]);
  }
  if (!documentId) return null;

  const ids = opened.filter((id) => id === documentId || names.get(id) !== null);

  /** Goes to a document, or else to the library. Returns false when something can't be saved. */
  async function leaveFor(id?: string): Promise<boolean> {
    setBusy(true);
    try {
      if (!(await saveBeforeLeaving())) return false;
      await (id
        ? navigate({ to: '/study/$documentId', params: { documentId: id }, ignoreBlocker: true })
        : navigate({ to: '/library', ignoreBlocker: true }));
      return true;
    } finally {
      setBusy(false);
    }
  }

  async function close(id: string): Promise<boolean> {
    if (id === documentId && !(await leaveFor(neighbourTabId(ids, id)))) return false;
    setOpened((before) => before.filter((other) => other !== id));
    return true;
  }

  return (
    <FileTabBar
      tabs={ids.map((id) => ({ id, title: names.get(id)?.title ?? 'PDF' }))}
      value={documentId}
      disabled={isBusy}
      onSelect={(id) => id !== documentId && leaveFor(id)}
      onClose={close}
      onOpen={() => leaveFor()}
    />
  );
}
