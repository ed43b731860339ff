// What a page says in its picture stands in no text: no search finds it, and a passage alone can't tell it.
import { MAX_RANGE, mentionedPages, pagesIn } from '#shared/page-ranges';
import { cutText } from '#shared/plain-words';
import { execute } from '../progress.ts';
import { drawPages } from '../saved-files.ts';
import {
  type AssistantSource,
  documentIdOf,
  isPicture,
  nearestPictures,
  type OriginalPageBundle,
  type OriginalPageImage,
  type RetrievalHit,
  retrieve,
} from '../sources/index.ts';
import type { Evidence, Round, Turn } from '../state.ts';

/** The first pass sends no more than it can hardly do without. A later one also shows what the model asks for. */
const PICTURES = { first: 3, later: 6 };

/** What a draft lacks: in words, and the pages that it wants to see. */
type Gap = NonNullable<Evidence['gap']>;
const MAX_WANTED = 12;
/** A picture farther from a passage has hardly to do with it. */
const NEARBY = 3;
const SHOWN_TEXT = 300;

interface Place {
  source: AssistantSource;
  page: number;
}

const isSame = (one: Place, other: { source: AssistantSource; page?: number }) =>
  one.source.id === other.source.id && one.page === other.page;

/** The pages that the last draft asked for by their numbers, be it in its list or in its words. */
export function wantedPages(gap: Gap | undefined, files: AssistantSource[]): Place[] {
  if (!gap) return [];
  const inFile = (source: AssistantSource | undefined, pages: number[]): Place[] =>
    source ? pages.filter((page) => page <= (source.pageCount ?? 0)).map((page) => ({ source, page })) : [];
  const listed = gap.pages.flatMap(({ sourceId, pages }) =>
    inFile(
      files.find(({ id }) => id === sourceId),
      pages,
    ),
  );
  if (listed.length) return listed.slice(0, MAX_WANTED);
  const named = mentionedPages(gap.query)
    .filter(({ firstPage, lastPage }) => firstPage > 0 && lastPage - firstPage < MAX_RANGE)
    .flatMap(pagesIn);
  const [best] = named.length ? retrieve(gap.query, files.filter(documentIdOf)) : [];
  return inFile(best?.source, named).slice(0, MAX_WANTED);
}

/**
 * The page of the best passage as it is, since a slide's text tells little of what is drawn beside it. Then those that say
 * most in their picture, on the pages of the next passages and around them, and last those pages too.
 */
function likelyPictures(hits: RetrievalHit[], files: AssistantSource[], limit: number): Place[] {
  const best = hits.slice(0, limit).flatMap((hit) => {
    const source = files.find(({ id }) => id === hit.source.id);
    return source && hit.page && documentIdOf(source) ? { source, page: hit.page } : [];
  });
  const chosen = [...best.slice(0, 1), ...best.filter(({ source, page }) => isPicture(source, page))];
  for (const { source, page } of best) {
    const isFree = (near: number) =>
      Math.abs(near - page) <= NEARBY && !chosen.some((one) => isSame(one, { source, page: near }));
    const near = nearestPictures(source, [page]).find(isFree);
    if (near) chosen.push({ source, page: near });
  }
  return [...chosen, ...best]
    .filter((place, index, places) => places.findIndex((one) => isSame(place, one)) === index)
    .slice(0, limit);
}

interface PicturesOf {
  files: AssistantSource[];
  /** Pages that the model asks for. */
  wanted?: Place[];
  /** The best passages, whose pages and their neighbours are shown. */
  hits?: RetrievalHit[];
  /** What the model gets already. */
  shown?: OriginalPageImage[];
}

export async function drawPictures(
  turn: Turn,
  round: Round,
  { wanted = [], hits = [], files, shown = [] }: PicturesOf,
): Promise<OriginalPageImage[]> {
  const likely = likelyPictures(hits, files, round.number ? PICTURES.later : PICTURES.first);
  const isNew = ({ source, page }: Place) =>
    !shown.some((image) => image.sourceId === source.id && image.page === page);
  const places = [...wanted, ...likely.filter((place) => !wanted.some((one) => isSame(place, one)))].filter(
    isNew,
  );
  const sources = [...new Set(places.map(({ source }) => source))];
  return execute(turn, round, 'read_pages', async () => {
    const drawn = sources.map((file) =>
      drawPages(
        turn,
        file,
        places.flatMap(({ source, page }) => (source === file ? page : [])),
      ),
    );
    return (await Promise.all(drawn)).flat();
  });
}

/** Passages for the pages that the model sees but no search has found, so that it can cite them like any other. */
export function seenPassages(
  files: AssistantSource[],
  hits: RetrievalHit[],
  images: OriginalPageImage[],
  bundles: OriginalPageBundle[],
): RetrievalHit[] {
  return files.flatMap((source) => {
    const seen = [
      ...images.flatMap(({ sourceId, page }) => (sourceId === source.id ? page : [])),
      ...bundles.flatMap(({ sourceId, pages }) => (sourceId === source.id ? pages : [])),
    ];
    return [...new Set(seen)]
      .filter((page) => !hits.some((hit) => isSame({ source, page }, hit)))
      .map((page) => ({ source, page, excerpt: seenText(source, page), position: 0, score: 0 }));
  });
}

const seenText = ({ pageTexts }: AssistantSource, page: number) =>
  cutText(pageTexts?.find((one) => one.page === page)?.text ?? '', 0, SHOWN_TEXT) ||
  `Original PDF visual evidence, physical page ${page}. Read the supplied page image to answer; this label is not a quotation.`;
