import { CourseSpine } from '../kit/CourseMark.tsx';
import { Link } from '../kit/Link.tsx';
import tiles from '../kit/tiles.module.css';
import type { TermCourseRecord } from './course-records.ts';
import type { courseView } from './links.ts';

interface CourseListProps {
  courses: TermCourseRecord[];
  linkTo: (course: TermCourseRecord) => ReturnType<typeof courseView>;
}

export function CourseList({ courses, linkTo }: CourseListProps) {
  return (
    <div className={tiles.tiles}>
      {courses.map((course) => (
        <Link key={course.id} {...linkTo(course)} className={tiles.tile}>
          <CourseSpine color={course.color} />
          <strong title={course.title}>{course.title}</strong>
          <small>{course.term}</small>
        </Link>
      ))}
    </div>
  );
}
