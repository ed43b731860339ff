import { Check } from 'lucide-react';
import { useState } from 'react';
import { type DreloCourse, isUndecided } from '#contracts/drelo';
import { explainStored } from '#contracts/failures';
import * as common from '#messages/common';
import { getLocale, text } from '#messages/text';
import { useToday } from '../../data/clock.ts';
import { Checkbox } from '../../kit/Field.tsx';
import { DisclosureSummary } from '../../kit/Page.tsx';
import styles from './TermCourseChoices.module.css';
import { groupCoursesByTerm } from './term-groups.ts';

const currentSemester = text('Current semester', '이번 학기');
const noSemester = text('No semester', '학기 미지정');

export interface CourseChoice {
  courses: DreloCourse[];
  /** The site's ids of the chosen courses. */
  selected: number[];
  onChange(selected: number[]): void;
}

interface TermCourseChoicesProps extends CourseChoice {
  showSynced?: boolean;
  /** Opens every term with a chosen course, not only the current and the first one. */
  showChosen?: boolean;
}

const byTitle = (one: DreloCourse, other: DreloCourse) =>
  one.title.localeCompare(other.title, getLocale(), { numeric: true });

export function TermCourseChoices({
  courses,
  selected,
  onChange,
  showSynced,
  showChosen,
}: TermCourseChoicesProps) {
  // As it was at first: a term stays open when its last course is unticked.
  const [shown] = useState(() => [
    ...(showChosen ? selected : []),
    ...courses.filter(isUndecided).map(({ remoteId }) => remoteId),
  ]);
  const choose = (id: number, isChosen: boolean) =>
    onChange(isChosen ? [...selected, id] : selected.filter((other) => other !== id));

  return groupCoursesByTerm(courses, useToday()).map(({ term, courses, current }, index) => (
    <details
      key={term}
      open={current || index === 0 || courses.some(({ remoteId }) => shown.includes(remoteId))}
    >
      <DisclosureSummary className={styles.term}>
        {current && `${currentSemester()} · `}
        {term || noSemester()} · {courses.length}
      </DisclosureSummary>
      {courses.toSorted(byTitle).map((course) => (
        <Checkbox
          key={course.id}
          className={styles.course}
          hint={explainStored(course)}
          checked={selected.includes(course.remoteId)}
          onChange={({ target }) => choose(course.remoteId, target.checked)}
        >
          {course.title}
          {showSynced && course.lastSyncedAt && !course.error && (
            <Check size={14} role="img" aria-label={common.synced()} />
          )}
        </Checkbox>
      ))}
    </details>
  ));
}
