// What single sources say, as far as their quotes prove it.
import { type DreloEvent, type DreloSource, hasDeadline } from '#contracts/drelo';
import { normalized } from '#shared/plain-words';
import { digest } from '../../local/digest.ts';
import { isDoubted } from './denials.ts';
import { isNamed } from './naming.ts';
import { datedWords, proofOf, type Unproven } from './proof.ts';
import { daysNamedWith, quoted, referenceYear } from './quotes.ts';
import type { Candidate } from './schemas.ts';

/** One event as one source tells it. */
export interface Claim {
  event: DreloEvent;
  /** When its source was written. */
  at: number;
  /** The assignment whose deadline it speaks of. */
  assignment?: DreloSource;
  /** The model and the words agree on that assignment, so that the claim may replace its deadline. */
  isAgreed: boolean;
  /** Its source is an announcement, not a syllabus. */
  isNotice: boolean;
  /** It gives no date and leaves the known one as it is: a new room, another hour. */
  keepsDate: boolean;
  unproven?: Unproven;
}

export const eventId = (courseId: string, key: string) => `event:${courseId}:${digest(key).slice(0, 20)}`;

/** Leaves out what quotes no source of the course. */
export function readClaims(candidates: readonly Candidate[], sources: readonly DreloSource[]): Claim[] {
  const byId = new Map(sources.map((source) => [source.id, source]));
  const assignments = sources.filter(hasDeadline);
  const byTitle = new Map(assignments.map((assignment) => [normalized(assignment.title), assignment]));
  const claims = candidates.flatMap((candidate): Claim | [] => {
    const { title, evidence, supersedesSourceId } = candidate;
    const source = byId.get(candidate.sourceId);
    // An assignment's own date is known without the model.
    if (!source?.available || hasDeadline(source) || !quoted(source, evidence)) return [];
    const { event, unproven } = provenEvent(candidate, source);
    // A change that names neither day nor hour puts the known date in doubt.
    const isHarmless = () => (event.time ? !isDoubted(evidence) : !candidate.time && !supersedesSourceId);
    const keepsDate = !candidate.date && candidate.status === 'confirmed' && isHarmless();
    const isNotice = source.kind === 'announcement';
    const at = Date.parse(source.updatedAt);
    const namesake = byTitle.get(normalized(title));
    const claim: Claim = { event, at, assignment: namesake, isAgreed: false, isNotice, keepsDate, unproven };
    const earlier = byId.get(supersedesSourceId ?? '');
    if (earlier && hasDeadline(earlier)) {
      const notice = `${source.title}\n${evidence}`;
      // A slip of the model must not move another assignment's deadline. Its title may still be right.
      const isNamesake = namesake && isNamed(namesake, '', notice, assignments);
      const named = isNamed(earlier, title, notice, assignments) ? earlier : isNamesake && namesake;
      if (!named) event.status = 'review';
      return named ? { ...claim, assignment: named, isAgreed: isNotice } : claim;
    }
    const isChange = earlier?.courseId === source.courseId && earlier.updatedAt <= source.updatedAt;
    event.supersedesSourceId = isChange ? earlier.id : null;
    claim.isAgreed = isChange && isNotice && Boolean(namesake);
    return claim;
  });
  return claims.some(isDayOff) ? forEachClass(claims, byId) : claims;
}

const isDayOff = ({ event }: Claim) => event.kind === 'class' && event.status === 'cancelled' && event.date;

/** A notice that names several days without class is an event on each, also where the model returns the first alone. */
function forEachClass(claims: Claim[], sources: Map<string, DreloSource>): Claim[] {
  const dayOf = ({ sourceId, date }: DreloEvent) => `${sourceId} ${date}`;
  const known = new Set(claims.flatMap(({ event }) => (event.kind === 'class' ? dayOf(event) : [])));
  return claims.flatMap((claim) => {
    const { date, sourceId, evidence } = claim.event;
    const source = sources.get(sourceId);
    if (!source || !date || !isDayOff(claim)) return claim;
    const days = daysNamedWith(date, datedWords(source, evidence).inFull(), referenceYear(source, date));
    const others = days.map((day) => ({ ...claim, event: { ...claim.event, date: day } }));
    const missing = others.filter(({ event }) => !known.has(dayOf(event)));
    for (const { event } of missing) known.add(dayOf(event));
    return [claim, ...missing];
  });
}

/** The event as far as its quote proves it. A date that the quote leaves open is shown for review. */
function provenEvent(candidate: Candidate, source: DreloSource): Pick<Claim, 'event' | 'unproven'> {
  const { key, kind, evidence, detail, status } = candidate;
  const { date, time, endTime, isProven, isCertain, unproven } = proofOf(candidate, source);
  const stands = isProven && isCertain && (date || status === 'cancelled');
  const event: DreloEvent = {
    id: eventId(source.courseId, key),
    courseId: source.courseId,
    sourceId: source.id,
    title: titleOf(candidate),
    date,
    time,
    endTime,
    kind,
    status: stands ? status : 'review',
    evidence,
    detail,
    supersedesSourceId: null,
  };
  return { event, unproven: isCertain && !isProven && status === 'confirmed' ? unproven : undefined };
}

const saysNoClass = /\bno\b|cancel|휴강|취소|없|쉬|쉽/i;

/** A student must never take a cancelled class for one that takes place. */
function titleOf({ title, kind, status, evidence }: Candidate): string {
  if (kind !== 'class' || status !== 'cancelled' || saysNoClass.test(title)) return title;
  return `${/[가-힣]/.test(evidence) ? '휴강' : 'No class'}: ${title}`;
}
