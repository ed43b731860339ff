import type { SourceVersion } from '#contracts/drelo';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { shortDateAndTime } from '#shared/date-texts';
import { revealCourseFile } from '../../data/course-files.ts';
import { useOperation } from '../../data/operation.ts';
import { Button } from '../../kit/Button.tsx';
import { Notice } from '../../kit/Notice.tsx';
import { DisclosureSummary, ListRow } from '../../kit/Page.tsx';
import { useOpenDocument } from '../open-document.ts';
import type { LibraryView } from '../view.ts';
import { isIn } from './files.ts';
import styles from './lms.module.css';

const words = {
  title: text('Previous versions', '이전 버전'),
  note: text(
    'Copies saved before your instructor updated the file.',
    '교수님이 파일을 업데이트하기 전에 저장한 사본이에요.',
  ),
  saved: text('Saved {time}', '저장일 {time}'),
  part: text('Part {number}', '파트 {number}'),
  open: common.open,
  showInFinder: common.showInFinder,
};

/**
 * The versions that a teacher has replaced: those of the open folder, or at a course's root all of the course.
 * Documents that the student has deleted are left out.
 */
export function FileHistorySection({ view: { library, location } }: { view: LibraryView }) {
  const { busy, error, run } = useOperation();
  const openDocument = useOpenDocument();
  const isInLibrary = (documentId: string) => library.documents.some(({ id }) => id === documentId);
  const previous = library.courseFiles
    .filter((file) => isIn(location, file))
    .flatMap((file) =>
      file.versions
        // While the teacher's newest waits to be downloaded, all that are here have been replaced.
        .slice(0, file.downloadDeferred ? undefined : -1)
        .reverse()
        .filter(({ documentIds }) => documentIds.length === 0 || documentIds.some(isInLibrary))
        .map((version) => ({ file, version })),
    );
  if (previous.length === 0) return null;

  function actionsOf(sourceId: string, { hash, documentIds }: SourceVersion) {
    if (documentIds.length === 0) {
      return (
        <Button
          variant="ghost"
          size="sm"
          disabled={busy}
          onClick={() => run(() => revealCourseFile(sourceId, hash))}
        >
          {words.showInFinder()}
        </Button>
      );
    }
    return documentIds.map(
      (id, index) =>
        isInLibrary(id) && (
          <Button key={id} variant="ghost" size="sm" onClick={() => openDocument(id)}>
            {documentIds.length > 1 ? words.part({ number: index + 1 }) : words.open()}
          </Button>
        ),
    );
  }

  return (
    <details className={styles.history}>
      <DisclosureSummary className={styles.summary}>
        <b>{words.title()}</b> <span>{words.note()}</span>
      </DisclosureSummary>
      {error && (
        <Notice failed className={styles.failure}>
          {error}
        </Notice>
      )}
      {previous.map(({ file, version }) => (
        <ListRow
          key={file.id + version.hash}
          name={file.title}
          detail={words.saved({ time: shortDateAndTime(version.downloadedAt) })}
          end={<span className={styles.actions}>{actionsOf(file.id, version)}</span>}
        />
      ))}
    </details>
  );
}
