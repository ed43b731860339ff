/**
 * On one line, with one space between its words. Single spaces are left in place, which makes it several times
 * quicker on a long text.
 */
export const singleSpaced = (text: string) => text.replace(/\s{2,}|[^\S ]/g, ' ').trim();

/** For comparing names and quotes, whatever their case, spacing and width of letters. */
export const normalized = (text: string) => singleSpaced(text.normalize('NFKC').toLowerCase());
