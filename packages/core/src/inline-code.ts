/**
 * Ends at as many backticks as it begins with, so it can hold fewer or more. Nobody writes a longer one, and the
 * end of one that is left open is looked for no further. In a longer pattern it comes first, with the first group.
 */
export const inlineCode = /(?<!`)(`+)(?!`)[^\n]{0,2000}?(?<!`)\1(?!`)/g;
