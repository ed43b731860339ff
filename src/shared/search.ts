const comparable = (words: string) => words.normalize('NFC').toLocaleLowerCase();

/** Whatever the case, and whether Korean syllables are whole or taken apart, as in a Mac's file names. */
export const matchesSearch = (words: string, query: string) =>
  comparable(words).includes(comparable(query.trim()));
