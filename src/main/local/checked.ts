import * as z from 'zod/mini';
import { Failure, isFailureCode } from '#contracts/failures';

const inEnglish = { error: z.locales.en().localeError };

/**
 * The value as its schema reads it. A fault that a student can make has a failure's code for its message; any others
 * are thrown as one readable line.
 */
export function checked<Schema extends z.core.$ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const { success, data, error } = z.safeParse(schema, value, inEnglish);
  if (success) return data;
  const failure = error.issues.map(({ message }) => message).find(isFailureCode);
  if (failure) throw new Failure(failure);
  const faults = error.issues
    .slice(0, 5)
    .map(({ path, message }) => (path.length ? `${path.join('.')}: ${message}` : message));
  throw new Error(faults.join('; '));
}

/** Stored JSON as its schema reads it. What is absent or damaged counts as never stored. */
export function storedJson<Schema extends z.core.$ZodType>(schema: Schema, text: string | undefined) {
  try {
    return z.safeParse(schema, JSON.parse(text ?? '')).data;
  } catch {
    return undefined;
  }
}
