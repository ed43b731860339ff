import { type DreloSnapshot, isMissing } from '#contracts/drelo';
import { explainPart, explainStored, type FailedPart } from '#contracts/failures';
import styles from './OnboardingPage.module.css';

interface FailedCourse {
  id: string;
  title: string;
  /** What couldn't be read, and why. */
  lines: string[];
}

/** A file that its course is in step without has its failure on its own record. */
export function failedCourses({ courses, sources }: DreloSnapshot): FailedCourse[] {
  return courses
    .filter(({ selected }) => selected)
    .map((course) => {
      const { id, title, error, parts } = course;
      const files = sources
        .filter((source) => source.courseId === id && source.kind === 'file' && isMissing(source))
        .filter((file) => !parts?.some((part) => part.title === file.title))
        .map((file): FailedPart => ({ ...file, area: 'file' }));
      const whole = error && !parts ? [explainStored(course) ?? error] : [];
      return {
        id,
        title,
        lines: [...whole, ...[...(parts ?? []), ...files].map((part) => explainPart(part))],
      };
    })
    .filter(({ lines }) => lines.length > 0);
}

export function FailedCourses({ courses }: { courses: FailedCourse[] }) {
  return (
    <span className={styles.failures}>
      {courses.map(({ id, title, lines }) => (
        <span key={id}>
          <b>{title}</b>
          {lines.map((line) => (
            <span key={line}>{line}</span>
          ))}
        </span>
      ))}
    </span>
  );
}
