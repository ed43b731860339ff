import { fromPlain } from '#contracts/failures';
import type { NotesRequest, NotesUpdateRequest } from '#contracts/notes';
import * as m from '#messages';
import { readNdjsonStream } from './study-stream.ts';

/** The host dates the notes with `sourceTime`: marks saved after it are newer than they are. */
type Timed<Request> = Request & { sourceTime: string };

const post = (route: string, request: Timed<NotesRequest | NotesUpdateRequest>) =>
  fetch(route, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'x-mivex-locale': request.language,
      'x-mivex-source-time': request.sourceTime,
    },
    body: JSON.stringify(request),
  });

/** Returns the notes as they were stored. */
export async function streamStudyNotes(request: Timed<NotesRequest>, onDelta: (text: string) => void) {
  return readNdjsonStream(await post('/api/notes/stream', request), m.study_notes_err(), onDelta);
}

export async function updateNotesForPages(request: Timed<NotesUpdateRequest>): Promise<string> {
  const response = await post('/api/notes/update', request);
  const answer = await response.json().catch(() => null);
  if (!response.ok || !answer?.ok)
    throw fromPlain({ message: answer?.error ?? m.study_notes_err(), code: answer?.code });
  return answer.content;
}
