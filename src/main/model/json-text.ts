// Readers of JSON as a model writes it: wrapped in prose, or not finished yet.
import { StructuredOutputError } from '#contracts/model-failures';

/** Where the string that opens at `start` ends, behind its closing quote; the text's end if it doesn't. */
function endOfString(text: string, start: number): number {
  for (let at = start + 1; at < text.length; at++) {
    if (text[at] === '\\') at++;
    else if (text[at] === '"') return at + 1;
  }
  return text.length;
}

/** The outermost objects and lists in a text. */
function* bracketedTexts(text: string): Generator<string> {
  let depth = 0;
  let start = 0;
  for (let at = 0; at < text.length; at++) {
    const char = text[at];
    if (char === '{' || char === '[') {
      if (depth++ === 0) start = at;
    } else if (depth > 0 && char === '"') at = endOfString(text, at) - 1;
    else if (depth > 0 && (char === '}' || char === ']') && --depth === 0) yield text.slice(start, at + 1);
  }
  if (depth > 0) throw new StructuredOutputError();
}

/** The one value of an answer that `parse` accepts. Prose around it and a repetition of it are forgiven. */
export function parseStructuredOutput<Value>(answer: string, parse: (value: unknown) => Value): Value {
  const text = answer.trim();
  const accept = (json: string) => {
    try {
      return { value: parse(JSON.parse(json)) };
    } catch {
      return undefined;
    }
  };
  const whole = accept(text);
  if (whole) return whole.value;
  const found = Array.from(bracketedTexts(text), accept);
  const [first] = found;
  if (!first || new Set(found.map((one) => JSON.stringify(one))).size > 1) throw new StructuredOutputError();
  return first.value;
}

/** Where the key and the value of a member of the outermost object begin. */
function topLevelField(text: string, name: string): { key: number; value: number } | undefined {
  const opening = /^\s*\{/.exec(text);
  if (!opening) return undefined;
  const key = JSON.stringify(name);
  const colon = /\s*:\s*/y;
  let depth = 1;
  let previous = '{';
  for (let at = opening[0].length; at < text.length && depth > 0; at++) {
    const char = text.charAt(at);
    if (char === '"') {
      const end = endOfString(text, at);
      colon.lastIndex = end;
      const isKey = depth === 1 && '{,'.includes(previous) && text.slice(at, end) === key;
      if (isKey && colon.test(text)) return { key: at, value: colon.lastIndex };
      at = end - 1;
    } else if ('{['.includes(char)) depth++;
    else if ('}]'.includes(char)) depth--;
    if (char.trim()) previous = char;
  }
  return undefined;
}

/** As much of a top-level string member as can be read so far. */
export function partialJsonString(text: string, name: string): string {
  const field = topLevelField(text, name);
  if (!field || text[field.value] !== '"') return '';
  const pieces = text.slice(field.value + 1).matchAll(/[^"\\]+|\\["\\/nrtbf]|\\u[\da-fA-F]{4}/gy);
  const decoded = Array.from(pieces, ([piece]) =>
    piece.startsWith('\\') ? JSON.parse(`"${piece}"`) : piece,
  );
  // Half of a character would show as a box until its other half arrives.
  return decoded.join('').replace(/[\ud800-\udbff]$/, '');
}

/** The members before the one called `name`, as an object. Undefined until the model has reached that one. */
export function structuredJsonHeader(text: string, name: string): unknown {
  const field = topLevelField(text, name);
  if (!field) return undefined;
  try {
    return JSON.parse(`${text.slice(0, field.key).trimEnd().replace(/,$/, '')}}`);
  } catch {
    return undefined;
  }
}
