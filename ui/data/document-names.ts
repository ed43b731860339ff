import { useEffect, useState } from 'react';
import { dataOf } from '#contracts/local-client';
import type { Row } from '#contracts/tables';
import { localClient } from './client.ts';
import { listen } from './events.ts';
import { Resource } from './resource.ts';

type DocumentName = Pick<Row<'documents'>, 'id' | 'title' | 'course_id'>;

/** By id; null for a document that no longer exists. */
type DocumentNames = ReadonlyMap<string, DocumentName | null>;

async function readNames(ids: string[]): Promise<DocumentNames> {
  const rows = await dataOf(localClient.from('documents').select('id, title, course_id').in('id', ids));
  return new Map(ids.map((id) => [id, rows.find((row) => row.id === id) ?? null]));
}

/** Follows renames and deletions. What is known stays while more is on its way, and when that fails. */
export function useDocumentNames(ids: string[], onFailure?: (error: unknown) => void): DocumentNames {
  const [names, setNames] = useState<DocumentNames>(new Map());
  useEffect(() => {
    if (!ids.length) return;
    const resource = new Resource(() => readNames(ids));
    const stopListening = listen('desktop:library-changed', resource.invalidate);
    const unsubscribe = resource.subscribe(() => {
      const { value, error } = resource.state();
      if (error) onFailure?.(error);
      else if (value) setNames(value);
    });
    return () => {
      stopListening();
      unsubscribe();
    };
  }, [ids, onFailure]);
  return names;
}
