const SIGNS = '0123456789+-=()ni';
const RAISED_SIGNS = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿⁱ';

/** Raised letters that are no power: 1st, a brand™, a source[1]. */
const PLAIN = /^(st|nd|rd|th|tm|sm|[®©*†‡]|\[.*)$/i;

/** Raised letters as a plain text has them: x², s⁻¹, e^(2x). Written as they are, "x2" would be another thing. */
export function raisedText(text: string): string {
  const letters = text.trim();
  if (!letters || PLAIN.test(letters)) return text;
  const signs = [...letters.replace(/[−–]/g, '-')].map((sign) => RAISED_SIGNS[SIGNS.indexOf(sign)]);
  if (signs.every(Boolean)) return text.replace(letters, signs.join(''));
  return text.replace(letters, () => `^${letters.length > 1 ? `(${letters})` : letters}`);
}
