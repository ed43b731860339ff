import { cutText } from '#shared/plain-words';

interface Hint {
  title: string;
  id?: string;
  courseId?: string | null;
  kind?: string;
}

const comparable = (text: string) => text.normalize('NFKC').toLowerCase();

/** A Korean word carries its ending, so each pair of its syllables counts as a term too. */
function termsOf(query: string): string[] {
  const words = comparable(query).match(/[\p{L}\p{N}]+/gu) ?? [];
  const pairs = words
    .filter((word) => /[가-힣]/.test(word))
    .flatMap((word) => Array.from({ length: word.length - 1 }, (_, at) => word.slice(at, at + 2)));
  return [...new Set([...words, ...pairs])].filter((term) => term.length > 1);
}

/** One of each course and kind in turn, so that a busy course can't crowd out the others. */
function spread<Item extends Hint>(items: Item[]): Item[] {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const key = `${item.courseId ?? ''}:${item.kind ?? ''}`;
    const group = groups.get(key) ?? [];
    group.push(item);
    groups.set(key, group);
  }
  return [...groups.values()]
    .flatMap((group) => group.map((item, place) => ({ item, place })))
    .sort((one, other) => one.place - other.place)
    .map(({ item }) => item);
}

/**
 * The sample of saved titles that a model sees: those that share words with the query, then those that
 * the last answers cited, then an even spread of the rest.
 */
export function discoveryHints<Item extends Hint>(
  items: Item[],
  query: string,
  limit: number,
  previousSources: ReadonlySet<string>,
): Item[] {
  const terms = termsOf(query);
  const scoreOf = ({ id, title }: Item) => {
    const text = comparable(title);
    const shared = terms.reduce(
      (sum, term) => sum + (text.includes(term) ? Math.min(term.length, 16) : 0),
      0,
    );
    if (shared > 0) return 100 + shared;
    return id && (previousSources.has(id) || previousSources.has(`announcement:${id}`)) ? 1 : 0;
  };
  const ranked = items.map((item) => ({ item, score: scoreOf(item) })).sort((a, b) => b.score - a.score);
  const matches = ranked.filter(({ score }) => score > 0).map(({ item }) => item);
  const others = ranked.slice(matches.length).map(({ item }) => item);
  return [...matches, ...spread(others)].slice(0, limit);
}

const HINT_TITLE_LENGTH = 160;

export const hintTitle = (title: string) => cutText(title, 0, HINT_TITLE_LENGTH);

/** Whether a model must be told that it sees less than there is. */
export const isSampleCut = (sample: Hint[], total: number, shown: Hint[] = sample) =>
  sample.length < total || shown.some(({ title }) => title.length > HINT_TITLE_LENGTH);
