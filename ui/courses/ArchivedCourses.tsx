import { Archive } from 'lucide-react';
import { text } from '#messages/text';
import { EmptyState } from '../kit/Notice.tsx';
import { CourseList } from './CourseList.tsx';
import type { TermCourseRecord } from './course-records.ts';
import styles from './dashboard.module.css';
import { courseView } from './links.ts';

const explanation = text(
  'Saved materials from courses no longer syncing',
  '동기화하지 않는 수업의 저장된 자료',
);
const none = text('No archived courses.', '보관된 수업이 없어요.');

export function ArchivedCourses({ courses }: { courses: TermCourseRecord[] }) {
  if (courses.length === 0) return <EmptyState icon={<Archive />}>{none()}</EmptyState>;
  return (
    <>
      <p className={styles.explanation}>{explanation()}</p>
      <CourseList courses={courses} linkTo={({ id, termId }) => courseView(id, 'files', termId)} />
    </>
  );
}
