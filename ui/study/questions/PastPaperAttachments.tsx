import { X } from 'lucide-react';
import { useRef } from 'react';
import { MAX_PAPER_PAGES } from '#contracts/practice';
import * as m from '#messages';
import { readChosenFile } from '../../data/chosen-file.ts';
import {
  deletePastPaper,
  type PastPaper,
  pastPaperRefusal,
  uploadPastPaper,
} from '../../data/past-papers.ts';
import { holdClose } from '../../data/pending-saves.ts';
import { IconButton } from '../../kit/Button.tsx';
import { FileButton } from '../../kit/FileButton.tsx';
import { useFocusAfterChange } from '../../kit/focus.ts';
import { toast, toastFailure } from '../../kit/toast.tsx';
import { paperPagesText } from '../../material/index.ts';
import { countPdfPages } from '../../pdf/engine/index.ts';
import type { Lecture } from '../tools/generating.ts';
import styles from './questions.module.css';

/** Throws what the student is told. */
async function attach(
  file: File,
  { userId, documentId }: Lecture,
  attached: PastPaper[],
): Promise<PastPaper> {
  const refusal = pastPaperRefusal(file);
  if (refusal) throw new Error(refusal);
  const pageCount = await countPdfPages(await readChosenFile(file));
  if (attached.reduce((sum, paper) => sum + paper.pageCount, pageCount) > MAX_PAPER_PAGES) {
    throw new Error(m.study_papers_limit({ max: MAX_PAPER_PAGES }));
  }
  return uploadPastPaper(file, userId, documentId, pageCount).catch((cause) => {
    throw new Error(m.study_papers_upload_failed(), { cause });
  });
}

interface PastPaperAttachmentsProps {
  lecture: Lecture;
  papers: PastPaper[];
  uploading: boolean;
  onUploading(uploading: boolean): void;
  onAdd(paper: PastPaper): void;
  onRemove(id: string): void;
}

export function PastPaperAttachments(props: PastPaperAttachmentsProps) {
  const { lecture, papers, uploading, onUploading, onAdd, onRemove } = props;
  const group = useRef<HTMLFieldSetElement>(null);
  useFocusAfterChange(group, papers.length);

  async function add(file: File) {
    onUploading(true);
    await holdClose(attach(file, lecture, papers)).then(onAdd, toastFailure);
    onUploading(false);
  }

  const remove = ({ id }: PastPaper) =>
    deletePastPaper(id).then(
      () => onRemove(id),
      () => toast.error(m.study_papers_remove_err()),
    );

  return (
    <fieldset ref={group} tabIndex={-1} className={styles.labelled}>
      <legend>{m.study_papers_title()}</legend>
      <div className={styles.papers}>
        {papers.map((paper) => (
          <span key={paper.id} className={styles.paper}>
            <span title={`${paper.title} · ${paperPagesText(paper.pageCount)}`}>{paper.title}</span>
            <IconButton
              size="icon-xs"
              label={m.study_papers_remove({ title: paper.title })}
              onClick={() => remove(paper)}
            >
              <X />
            </IconButton>
          </span>
        ))}
        <FileButton accept="application/pdf" busy={uploading} onPick={add}>
          {uploading ? m.library_uploading() : m.library_upload()}
        </FileButton>
      </div>
      <small>{papers.length ? m.study_papers_hint_active() : m.study_papers_hint_optional()}</small>
    </fieldset>
  );
}
