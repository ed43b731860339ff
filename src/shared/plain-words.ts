/** On one line, with one space between its words. */
export const singleSpaced = (text: string) => text.replace(/\s+/g, ' ').trim();

/** For comparing names and quotes, whatever their case, spacing and width of letters. */
export const normalized = (text: string) => singleSpaced(text.normalize('NFKC').toLowerCase());
