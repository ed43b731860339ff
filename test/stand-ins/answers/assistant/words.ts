const idle = new Set(
  'about and are can did does explain for from how lecture please tell the this what when where which with'.split(
    ' ',
  ),
);

/** Without the endings that Korean words take in a question. */
const wordsOf = (text: string) =>
  (text.toLowerCase().match(/[가-힣]{2,}|[a-z]{3,}/g) ?? [])
    .map((word) => word.replace(/(?<=[가-힣]{2})(?:에서|이란|[은는이가을를의에란와과])$/, ''))
    .filter((word) => !idle.has(word));

/** The items that share most letters with the question, best first; none that share no word. */
export function closest<Item>(question: string, items: Item[], textOf: (item: Item) => string): Item[] {
  const words = wordsOf(question);
  const shared = (item: Item) => {
    const text = textOf(item).normalize().toLowerCase();
    return words.filter((word) => text.includes(word)).join('').length;
  };
  return items.filter(shared).sort((one, other) => shared(other) - shared(one));
}

export const fileName = (title: string) => (title.split(' / ').at(-1) ?? '').normalize();

export function weekOf(text: string): number | undefined {
  const [, english, korean] = /\bweek (\d+)|(\d+)주차/i.exec(text.normalize()) ?? [];
  return english || korean ? Number(english ?? korean) : undefined;
}
