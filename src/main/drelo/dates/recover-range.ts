import type { DreloEvent, DreloSource } from '#contracts/drelo';
import { singleSpaced } from '#shared/plain-words';
import { calendarRanges } from './clock-times.ts';
import { dateInEvidence, quoted, referenceYear, validDate } from './quotes.ts';

const doubts = /\b(?:cancel|postpon|reschedul)|\b(?:tentative|changed)\b|subject to change|취소|연기|변경/i;

/**
 * Confirms an event that has lost its time, where its own announcement says without a doubt "The midterm will
 * be held on March 20 10:00-11:30". Any other event comes back as the same object.
 */
export function recoverCalendarRange(event: DreloEvent, source: DreloSource | undefined): DreloEvent {
  const { date, title, evidence } = event;
  const hasLostTime = event.status === 'review' && date && validDate(date) && !event.time;
  if (!hasLostTime || event.kind === 'assignment' || event.supersedesSourceId) return event;
  const isOwnAnnouncement =
    source?.kind === 'announcement' &&
    source.available &&
    source.courseId === event.courseId &&
    source.title === title;
  if (!isOwnAnnouncement || !quoted(source, evidence) || doubts.test(source.text)) return event;

  const quote = singleSpaced(evidence).replace(/^the /i, '');
  const opening = `${title.toLowerCase()} will be held on `;
  const [range, ...others] = calendarRanges(quote);
  if (!quote.toLowerCase().startsWith(opening) || others.length > 0) return event;
  if (!range?.start || range.end <= range.start) return event;
  const evidenceOfDate = quote.slice(opening.length, range.index);
  if (!dateInEvidence(date, evidenceOfDate, referenceYear(source, date))) return event;
  return { ...event, time: range.start, endTime: range.end, status: 'confirmed' };
}
