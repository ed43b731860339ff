const idle = new Set(
  'about and are can did does explain for from happens how lecture please tell the this what when where which who with'.split(
    ' ',
  ),
);

/** Without the endings that Korean words take in a question. */
const wordsOf = (text: string) =>
  (text.toLowerCase().match(/[가-힣]{2,}|[a-z]{3,}/g) ?? [])
    .map((word) => word.replace(/(?<=[가-힣]{2})(?:에서|이란|[은는이가을를의에란와과])$/, ''))
    .filter((word) => !idle.has(word));

/** The items that fit the question best, or nearly so. A word counts for more the fewer items hold it. */
export function closest<Item>(question: string, items: Item[], textOf: (item: Item) => string): Item[] {
  const scored = items.map((item) => ({ item, text: textOf(item).normalize().toLowerCase(), score: 0 }));
  for (const word of wordsOf(question)) {
    const holders = scored.filter(({ text }) => text.includes(word));
    for (const holder of holders) holder.score += word.length / Math.sqrt(holders.length);
  }
  scored.sort((one, other) => other.score - one.score);
  const enough = (scored[0]?.score ?? 0) * 0.8;
  return scored.filter(({ score }) => score > enough).map(({ item }) => item);
}

export const fileName = (title: string) => (title.split(' / ').at(-1) ?? '').normalize();

export function weekOf(text: string): number | undefined {
  const [, english, korean] = /\bweek (\d+)|(\d+)주차/i.exec(text.normalize()) ?? [];
  return english || korean ? Number(english ?? korean) : undefined;
}
