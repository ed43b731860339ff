import * as z from 'zod/mini';

const inEnglish = { error: z.locales.en().localeError };

/** The value as its schema reads it. Its faults are thrown as one readable line. */
export function checked<Schema extends z.core.$ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const { success, data, error } = z.safeParse(schema, value, inEnglish);
  if (success) return data;
  // A schema's own sentence is written for the student; any other fault needs the name of its field.
  const faults = error.issues
    .slice(0, 5)
    .map(({ path, message }) =>
      path.length && !message.endsWith('.') ? `${path.join('.')}: ${message}` : message,
    );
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
