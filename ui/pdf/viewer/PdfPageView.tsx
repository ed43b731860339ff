import { memo, type ReactNode, useCallback, useEffectEvent, useLayoutEffect } from 'react';
import type { PageSize, PdfDocument } from '../engine/index.ts';
import type { PageColumn } from './page-column.ts';
import styles from './viewer.module.css';

const OUT_OF_VIEW: SchedulerPostTaskOptions = { priority: 'background', delay: 30 };

export interface DrawnPage {
  page: number;
  size: PageSize;
  /** CSS pixels to a page unit. */
  scale: number;
  /** Settles when this page may go on with its work: at once if it is in view, otherwise after those that are. */
  nextTurn(): Promise<void>;
}

/** What the pages near the view need for the layers on their pictures. */
interface LayerDrawing {
  column: PageColumn;
  pageWidth: number;
  renderLayers(page: DrawnPage): ReactNode;
}

interface PageProps {
  doc: PdfDocument;
  page: number;
}

/** A box of the page's proportions, which `PagePictures` fills. Without `drawing` it has no layers. */
export const PdfPageView = memo(function PdfPageView(props: PageProps & { drawing?: LayerDrawing }) {
  const { doc, page, drawing } = props;
  const { width, height } = doc.viewport(page);
  return (
    <div className={styles.page} data-page={page} style={{ '--proportion': height / width }}>
      {drawing && <PageLayers doc={doc} page={page} drawing={drawing} />}
    </div>
  );
});

function PageLayers({ doc, page, drawing }: PageProps & { drawing: LayerDrawing }) {
  const { column, pageWidth, renderLayers } = drawing;
  const size = doc.viewport(page);
  const nextTurn = useCallback(
    () => scheduler.postTask(() => {}, column.visibleRatio(page) ? {} : OUT_OF_VIEW),
    [column, page],
  );

  const ownBox = useEffectEvent(() => column.box(page));
  useLayoutEffect(() => {
    const box = ownBox();
    return () => {
      // Keeps the focus in the list when a page with the focus is removed, so that the scroll keys still work.
      if (box.contains(document.activeElement)) column.area.focus({ preventScroll: true });
    };
  }, [column]);

  return renderLayers({ page, size, scale: pageWidth / size.width, nextTurn });
}
