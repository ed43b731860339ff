import * as common from '#messages/common';
import { text } from '#messages/text';
import { downloadCourseFile } from '../../data/course-files.ts';
import { Button } from '../../kit/Button.tsx';
import { DisclosureSummary, ListRow } from '../../kit/Page.tsx';
import type { LibraryView } from '../view.ts';
import { useFileOperation } from './file-operations.ts';
import { type CourseFile, isIn, needsCard } from './files.ts';
import styles from './lms.module.css';

const words = {
  title: text('Deleted files', '삭제한 파일'),
  note: text('They stay away until you download them again.', '다시 다운로드하기 전까지는 돌아오지 않아요.'),
};

function DeletedFile({ file }: { file: CourseFile }) {
  const { busy, error, run } = useFileOperation(file);
  const label = busy ? common.downloading() : common.download();
  return (
    <ListRow
      name={file.title}
      detail={error && <span role="alert">{error}</span>}
      end={
        <Button
          variant="ghost"
          size="sm"
          aria-label={`${label}: ${file.title}`}
          aria-disabled={busy}
          onClick={() => run(() => downloadCourseFile(file))}
        >
          {label}
        </Button>
      }
    />
  );
}

/** The way back to what the student has deleted, but the site still has. */
export function DeletedFilesSection({ view: { library, location } }: { view: LibraryView }) {
  const deleted = library.courseFiles.filter(
    (file) => file.isDeleted && file.available && !needsCard(file) && isIn(location, file),
  );
  if (deleted.length === 0) return null;
  return (
    <details className={styles.history}>
      <DisclosureSummary className={styles.summary}>
        <b>{words.title()}</b> <span>{words.note()}</span>
      </DisclosureSummary>
      {deleted.map((file) => (
        <DeletedFile key={file.id} file={file} />
      ))}
    </details>
  );
}
