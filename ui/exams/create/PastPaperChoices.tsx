import { MAX_PAPER_PAGES } from '#contracts/practice';
import * as m from '#messages';
import { Checkbox } from '../../kit/Field.tsx';
import { FileButton } from '../../kit/FileButton.tsx';
import { Spinner } from '../../kit/Waiting.tsx';
import { paperPagesText } from '../../material/question-settings.tsx';
import styles from './builder.module.css';
import { type PaperSelection, pagesOf } from './papers.ts';

interface PastPaperChoicesProps {
  documents: { id: string; title: string }[];
  selection: PaperSelection;
}

export function PastPaperChoices({ documents, selection }: PastPaperChoicesProps) {
  const { papers, selected, uploading, toggle, upload } = selection;
  const savedWith = (documentId: string) =>
    m.mock_exam_past_paper_for({ title: documents.find(({ id }) => id === documentId)?.title ?? '' });
  const count = selected.length;
  const countText =
    count === 1 ? m.mock_exam_selected_papers_one() : m.mock_exam_selected_papers_other({ count });
  return (
    <fieldset className={styles.papers}>
      <legend>
        {m.mock_exam_past_papers()} <small>{m.mock_exam_past_papers_optional()}</small>
      </legend>
      <p>{m.mock_exam_past_papers_hint()}</p>
      {!papers && <Spinner />}
      {papers?.length === 0 && <p>{m.mock_exam_no_past_papers()}</p>}
      {papers?.map((paper) => (
        <Checkbox
          key={paper.id}
          hint={`${savedWith(paper.documentId)} · ${paperPagesText(paper.pageCount)}`}
          checked={selected.includes(paper)}
          disabled={uploading}
          onChange={() => toggle(paper)}
        >
          {paper.title}
        </Checkbox>
      ))}
      <div className={styles.upload}>
        <FileButton accept="application/pdf,.pdf" busy={uploading} onPick={upload}>
          {m.mock_exam_upload_past_paper()}
        </FileButton>
        <small role="status">{count > 0 && `${countText} · ${pagesOf(selected)}/${MAX_PAPER_PAGES}p`}</small>
      </div>
    </fieldset>
  );
}
