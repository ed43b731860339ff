// What stands half-typed in a form. It outlasts a key or a click that closes the form, a reload and the program's end.
import { useEffect, useState } from 'react';
import * as z from 'zod/mini';
import { writeDraft } from './drafts.ts';
import { readStoredJson } from './storage.ts';

const keyOf = (form: string) => `mivex:form:${form}` as const;

/** Unchecked: another version may have written it. */
export const readFormDraft = (form: string): unknown => readStoredJson(keyOf(form));

/** Only for what may lie on the disk as it is. */
export const keepFormDraft = (form: string, typed: unknown) => writeDraft(keyOf(form), JSON.stringify(typed));

/** The form was sent, or the student has given it up. */
export const forgetFormDraft = (form: string) => writeDraft(keyOf(form), '');

export function useFormDraft<Typed>(form: string, schema: z.ZodMiniType<Typed>, initial: Typed) {
  const [typed, setTyped] = useState(() => z.safeParse(schema, readFormDraft(form)).data ?? initial);
  const isChanged = JSON.stringify(typed) !== JSON.stringify(initial);
  useEffect(() => {
    if (isChanged) keepFormDraft(form, typed);
    else forgetFormDraft(form);
  }, [form, typed, isChanged]);
  return [typed, setTyped] as const;
}
