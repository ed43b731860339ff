import type { ReactElement } from 'react';
import { printStudyPdf } from '../../data/study-pdf.ts';
import { untilShown } from '../../markdown/index.ts';
import { downloadBlob } from '../download.ts';
import { breakUnknownAddresses } from './addresses.ts';
import { buildStudyPdfArticle, type StudyPdfOptions } from './article.ts';
import { fitWideContent } from './fit.ts';
import { buildStudyPdfHtml, papers } from './page.ts';
import { withSheet } from './sheet.ts';

export type { StudyPdfLayout } from './article.ts';

const studyPdfFileName = (baseName: string) => baseName.replace(/[\\/:*?"<>|]/g, '-').trim() || 'Mivex-notes';

/**
 * Prints what an element holds, or what is typeset only for the paper, and starts the download. The element's own
 * class and style stay behind.
 */
export async function exportStudyPdf(
  baseName: string,
  title: string,
  content: HTMLElement | ReactElement,
  { layout = 'portrait', omitSlideReferences = false }: Partial<StudyPdfOptions> = {},
): Promise<void> {
  const print = (element: HTMLElement) => renderStudyPdf(title, element, { layout, omitSlideReferences });
  const pdf = await (content instanceof HTMLElement ? print(content) : withSheet(content, print));
  downloadBlob(`${studyPdfFileName(baseName)}.pdf`, pdf);
}

/** The printed page runs no script, so what is too wide for the paper is measured and scaled in this window. */
async function renderStudyPdf(title: string, element: HTMLElement, options: StudyPdfOptions): Promise<Blob> {
  await untilShown();
  const article = buildStudyPdfArticle(title, element, options);
  await breakUnknownAddresses(article);
  document.body.append(article);
  try {
    article.getBoundingClientRect(); // asks for the fonts of what was folded away on screen
    await document.fonts.ready;
    fitWideContent(article);
    const html = buildStudyPdfHtml(article, options.layout);
    // Not awaited: the article leaves the window before it costs a frame.
    return printStudyPdf(html, papers[options.layout].orientation);
  } finally {
    article.remove();
  }
}
