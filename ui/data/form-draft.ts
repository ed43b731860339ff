// What stands half-typed in a form. It outlasts a key or a click that closes the form, a reload and the program's end.
import { useEffect, useState } from 'react';
import * as z from 'zod/mini';
import { readStoredJson, removeStored, writeStored } from './storage.ts';

const keyOf = (form: string) => `mivex:form:${form}`;

/** Only for what may lie on the disk as it is. */
export function useFormDraft<Typed>(form: string, schema: z.ZodMiniType<Typed>, initial: Typed) {
  const [typed, setTyped] = useState(() => z.safeParse(schema, readStoredJson(keyOf(form))).data ?? initial);
  const stored = JSON.stringify(typed);
  const isChanged = stored !== JSON.stringify(initial);
  useEffect(() => {
    if (isChanged) writeStored(keyOf(form), stored);
    else removeStored(keyOf(form));
  }, [form, stored, isChanged]);
  return [typed, setTyped] as const;
}

/** The form was sent, or the student has given it up. */
export const forgetFormDraft = (form: string) => removeStored(keyOf(form));
