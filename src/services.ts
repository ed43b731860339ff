import * as z from 'zod/mini';
import { localeSchema, textOf } from './fields.ts';

export const serviceRequestSchema = z.strictObject({
  id: textOf(0, 100),
  data: z.optional(z.unknown()),
  locale: localeSchema,
});

export type ServiceRequest = z.infer<typeof serviceRequestSchema>;

export interface LocalProfile {
  id: string;
  email: null;
  name: string;
  avatarUrl: null;
  onboardedAt: string | null;
  universityId: string | null;
  theme: string;
  tutorialStep: string;
}

/** An expected failure, in the request's language. */
export interface ServiceFailure {
  error: string;
}

/** What each local service takes and answers. */
export interface Services {
  'profile:get': { data: undefined; answer: LocalProfile };
}

export type ServiceId = keyof Services;
