import * as z from 'zod/mini';

const inEnglish = { error: z.locales.en().localeError };

/** The value as its schema reads it. Its faults are thrown as one readable line. */
export function checked<Schema extends z.core.$ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const { success, data, error } = z.safeParse(schema, value, inEnglish);
  if (success) return data;
  const faults = error.issues.map(({ path, message }) =>
    path.length ? `${path.join('.')}: ${message}` : message,
  );
  throw new Error(faults.join('; '));
}
