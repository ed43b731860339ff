import { useRouteContext, useSearch } from '@tanstack/react-router';
import { FolderX } from 'lucide-react';
import { useEffect } from 'react';
import * as m from '#messages';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { documents } from '../data/documents.ts';
import { dreloStatus } from '../data/drelo.ts';
import { describeActionError } from '../data/errors.ts';
import { folders } from '../data/folders.ts';
import { useResource } from '../data/resource.ts';
import { terms } from '../data/terms.ts';
import { DeadEnd } from '../kit/DeadEnd.tsx';
import { LoadFailure } from '../kit/Notice.tsx';
import { Page } from '../kit/Page.tsx';
import { Waiting } from '../kit/Waiting.tsx';
import styles from './LibraryScreen.module.css';
import { LibraryScreen } from './LibraryScreen.tsx';
import { courseFilesOf } from './lms/files.ts';
import type { Library } from './view.ts';

const coursesNotLoaded = text('Could not load courses.', '수업을 불러오지 못했어요.');

function reload(): void {
  for (const resource of [documents, folders, terms, dreloStatus]) resource.invalidate();
}

/** The lists once all have come, and the first failure among their latest loads. */
function useLibrary() {
  const [docs, tree, termList, drelo] = [
    useResource(documents),
    useResource(folders),
    useResource(terms),
    useResource(dreloStatus),
  ];
  const library: Library | undefined = docs.value &&
    tree.value &&
    termList.value &&
    drelo.value && {
      documents: docs.value,
      folders: tree.value,
      terms: termList.value,
      drelo: drelo.value,
      courseFiles: courseFilesOf(drelo.value.sources, tree.value),
    };
  const failed = [
    { error: docs.error, says: m.library_err_load_documents },
    { error: tree.error, says: m.library_err_load_folders },
    { error: termList.error ?? drelo.error, says: coursesNotLoaded },
  ].find(({ error }) => error);
  return { library, failed };
}

function FolderNotFound() {
  return (
    <DeadEnd title={common.library()} icon={<FolderX />} to="/library" label={m.library_back()}>
      {m.library_folder_not_found()}
    </DeadEnd>
  );
}

export function LibraryPage() {
  const search = useSearch({ from: '/library' });
  const { user } = useRouteContext({ from: '__root__' });
  const { library, failed } = useLibrary();
  // Changed page counts and new study material don't notify the library.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each course and folder is a screen of its own
  useEffect(documents.refresh, [search.course, search.folder]);
  const failure = failed && (
    <LoadFailure reason={describeActionError(failed.error)} onRetry={reload} className={styles.failure}>
      {failed.says()}
    </LoadFailure>
  );
  if (!library) return <Page>{failure ?? <Waiting label={m.library_loading()} />}</Page>;
  if (search.folder && !library.folders.some(({ id }) => id === search.folder)) return <FolderNotFound />;
  return <LibraryScreen library={library} search={search} userId={user.id} failure={failure} />;
}
