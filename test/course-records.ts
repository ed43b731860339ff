// Small records of one course, for tests that need no site.
import type { DreloEvent, DreloSource } from '#contracts/drelo';

export const event = (id: string, fields: Partial<DreloEvent> = {}): DreloEvent => ({
  id,
  courseId: 'signals',
  sourceId: id,
  title: id,
  date: '2026-04-07',
  time: null,
  kind: 'assignment',
  status: 'confirmed',
  evidence: '',
  detail: '',
  ...fields,
});

export const announcement = (id: string, fields: Partial<DreloSource> = {}): DreloSource => ({
  id,
  courseId: 'signals',
  remoteId: id,
  kind: 'announcement',
  title: id,
  url: '',
  text: '',
  updatedAt: '2026-04-01T00:00:00Z',
  dueAt: null,
  available: true,
  mime: '',
  versions: [],
  error: null,
  ...fields,
});
