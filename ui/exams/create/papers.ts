import { useEffect, useState } from 'react';
import { MAX_PAPER_PAGES, MAX_PAPERS } from '#contracts/practice';
import * as m from '#messages';
import { readChosenFile } from '../../data/chosen-file.ts';
import {
  listPastPapersForDocuments,
  type PastPaper,
  pastPaperRefusal,
  uploadPastPaper,
} from '../../data/past-papers.ts';
import { holdClose } from '../../data/pending-saves.ts';
import { toast } from '../../kit/toast.tsx';
import { countPdfPages } from '../../pdf/engine/index.ts';

export const pagesOf = (papers: PastPaper[]) => papers.reduce((sum, { pageCount }) => sum + pageCount, 0);

/** Why a paper of so many pages cannot join the selected ones. */
function limitFor(selected: PastPaper[], pageCount: number): string | undefined {
  if (selected.length >= MAX_PAPERS) return m.mock_exam_paper_count_limit({ max: MAX_PAPERS });
  if (pagesOf(selected) + pageCount > MAX_PAPER_PAGES)
    return m.mock_exam_paper_page_limit({ max: MAX_PAPER_PAGES });
  return undefined;
}

/** The past papers of an exam's lectures, and those of them that it should follow. */
export function usePaperSelection(userId: string, documents: { id: string }[]) {
  const [listed, setListed] = useState<PastPaper[]>();
  const [uploaded, setUploaded] = useState<PastPaper[]>([]);
  const [selected, setSelected] = useState<PastPaper[]>([]);
  const [uploading, setUploading] = useState(false);

  useEffect(() => {
    let isCurrent = true;
    listPastPapersForDocuments(documents.map(({ id }) => id))
      .catch(() => {
        if (isCurrent) toast.error(m.mock_exam_load_papers_error());
        return [];
      })
      .then((papers) => isCurrent && setListed(papers));
    return () => {
      isCurrent = false;
    };
  }, [documents]);

  function toggle(paper: PastPaper) {
    if (selected.includes(paper)) return setSelected(selected.filter((other) => other !== paper));
    const limit = limitFor(selected, paper.pageCount);
    if (limit) toast.error(limit);
    else setSelected([...selected, paper]);
  }

  /** Stores the paper with the exam's first lecture. If it is refused, returns the reason. */
  async function store(file: File): Promise<string | undefined> {
    const pageCount = await countPdfPages(await readChosenFile(file));
    const limit = limitFor(selected, pageCount);
    if (limit || !documents[0]) return limit;
    const paper = await uploadPastPaper(file, userId, documents[0].id, pageCount);
    setUploaded([paper, ...uploaded]);
    setSelected([...selected, paper]);
    return undefined;
  }

  async function upload(file: File) {
    setUploading(true);
    const refusal =
      pastPaperRefusal(file) ??
      limitFor(selected, 0) ??
      (await holdClose(store(file)).catch(() => m.mock_exam_paper_upload_error()));
    if (refusal) toast.error(refusal);
    setUploading(false);
  }

  return { papers: listed && [...uploaded, ...listed], selected, uploading, toggle, upload };
}

export type PaperSelection = ReturnType<typeof usePaperSelection>;
