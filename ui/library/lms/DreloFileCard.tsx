import { useRouter } from '@tanstack/react-router';
import { ArrowUpRight, Download } from 'lucide-react';
import { explainStored } from '#contracts/failures';
import { MAX_FILE_BYTES } from '#contracts/fields';
import { officeFileExtension } from '#contracts/office';
import * as common from '#messages/common';
import { isMac } from '#messages/system';
import { text } from '#messages/text';
import { convertCourseFile, downloadCourseFile, revealCourseFile } from '../../data/course-files.ts';
import { Button, ExternalButtonLink } from '../../kit/Button.tsx';
import { classes } from '../../kit/classes.ts';
import tiles from '../../kit/tiles.module.css';
import { Spinner } from '../../kit/Waiting.tsx';
import items from '../items.module.css';
import { useOpenDocument } from '../open-document.ts';
import { useFileOperation } from './file-operations.ts';
import type { CourseFile } from './files.ts';
import styles from './lms.module.css';

const words = {
  newVersion: text('New version', '새 버전'),
  notDownloaded: text('Not downloaded', '다운로드 전'),
  saved: text('Saved on this computer', '이 컴퓨터에 저장됨'),
  noSize: text('Size unavailable', '크기 확인 불가'),
  unavailable: text('Unavailable in Drelo.', 'Drelo에서 접근할 수 없어요.'),
  downloading: common.downloading,
  downloadInDrelo: text('Download in Drelo', 'Drelo에서 다운로드'),
  open: common.open,
  opening: text('Opening…', '여는 중…'),
  openForStudy: text('Open for study', '학습용으로 열기'),
  showOriginal: isMac
    ? text('Show original in Finder', 'Finder에서 원본 보기')
    : text('Show original in its folder', '폴더에서 원본 보기'),
  openInDrelo: text('Open in Drelo', 'Drelo에서 보기'),
};

function formatMegabytes(bytes: number): string {
  const megabytes = bytes / 2 ** 20;
  return `${megabytes.toFixed(megabytes >= 10 ? 0 : 1)} MB`;
}

interface ControlsProps {
  file: CourseFile;
  operation: ReturnType<typeof useFileOperation>;
}

function DownloadControl({ file, operation: { busy, run } }: ControlsProps) {
  const { title, url, available, sizeBytes = 0 } = file;
  if (available && sizeBytes > MAX_FILE_BYTES) {
    return (
      <ExternalButtonLink
        href={url}
        variant="ghost"
        size="xs"
        aria-label={`${words.downloadInDrelo()}: ${title}`}
      >
        {words.downloadInDrelo()}
        <ArrowUpRight size={14} />
      </ExternalButtonLink>
    );
  }
  return (
    <Button
      variant="outline"
      size="sm"
      aria-label={`${busy ? words.downloading() : common.download()}: ${title}`}
      disabled={!available}
      aria-disabled={busy} // so that it keeps the focus
      onClick={() => run(() => downloadCourseFile(file))}
    >
      {busy ? <Spinner /> : <Download />}
      {busy ? words.downloading() : common.download()}
    </Button>
  );
}

function StudyControls({ file, operation: { busy, run } }: ControlsProps) {
  const router = useRouter();
  const openDocument = useOpenDocument();

  async function openForStudy(): Promise<void> {
    const askedAt = router.state.location.href;
    const documentId = await convertCourseFile(file);
    // A conversion takes a while, and the student may have gone on to something else.
    if (documentId && router.state.location.href === askedAt) await openDocument(documentId);
  }

  return (
    <>
      <Button
        variant="outline"
        size="sm"
        aria-label={`${busy ? words.opening() : words.openForStudy()}: ${file.title}`}
        aria-disabled={busy}
        onClick={() => run(openForStudy)}
      >
        {busy && <Spinner />}
        {busy ? words.opening() : words.openForStudy()}
      </Button>
      <Button variant="ghost" size="xs" disabled={busy} onClick={() => run(() => revealCourseFile(file.id))}>
        {words.showOriginal()}
      </Button>
    </>
  );
}

function OpenControl({ file, operation: { busy, run } }: ControlsProps) {
  return (
    <Button
      variant="outline"
      size="sm"
      aria-label={`${words.open()}: ${file.title}`}
      disabled={busy}
      onClick={() => run(() => revealCourseFile(file.id))}
    >
      {busy ? words.opening() : words.open()}
    </Button>
  );
}

/** A file of the LMS that has no pages in the library: an empty sheet, with the way to get at it. */
export function DreloFileCard({ file, courseName }: { file: CourseFile; courseName?: string }) {
  const { title, url, available, sizeBytes, versions } = file;
  const operation = useFileOperation(file);
  const isPending = file.downloadDeferred || versions.length === 0;
  const canConvert = !isPending && officeFileExtension.test(title);
  const Controls = isPending ? DownloadControl : canConvert ? StudyControls : OpenControl;
  const status = isPending
    ? versions.length > 0
      ? words.newVersion()
      : words.notDownloaded()
    : words.saved();
  const size = sizeBytes === undefined ? words.noSize() : formatMegabytes(sizeBytes);
  const message = operation.error || explainStored(file);

  return (
    <li data-library-file-card className={tiles.card}>
      <div className={classes(items.sheet, styles.controls)}>
        <Controls file={file} operation={operation} />
      </div>
      <strong title={title}>{title}</strong>
      {courseName && <small>{courseName}</small>}
      <small>{canConvert ? status : `${status} · ${size}`}</small>
      {isPending && !available && <small>{words.unavailable()}</small>}
      {message && (
        <p role="alert" className={styles.message}>
          {message}{' '}
          <a href={url} target="_blank" rel="noreferrer">
            {words.openInDrelo()}
          </a>
        </p>
      )}
    </li>
  );
}
