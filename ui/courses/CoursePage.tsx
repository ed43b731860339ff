import { FolderOpen } from 'lucide-react';
import { text } from '#messages/text';
import { describeActionError } from '../data/errors.ts';
import { useResource } from '../data/resource.ts';
import { findCourse, terms } from '../data/terms.ts';
import { ButtonLink } from '../kit/Button.tsx';
import { CourseSpine } from '../kit/CourseMark.tsx';
import { EmptyState, LoadFailure } from '../kit/Notice.tsx';
import { Page, PageHeader } from '../kit/Page.tsx';
import { Waiting } from '../kit/Waiting.tsx';

const notLoaded = text('Could not load this course.', '수업을 불러오지 못했어요.');
const notFound = text('This course could not be found.', '수업을 찾을 수 없어요.');
const unavailable = text(
  'This course’s deadlines and announcements aren’t available here yet. Its files are in the library.',
  '이 수업의 마감과 공지는 아직 여기에서 볼 수 없어요. 자료는 라이브러리에 있어요.',
);
const openFiles = text('Open course files', '수업 자료 열기');

export function CoursePage({ courseId }: { courseId: string }) {
  return (
    <Page className="course-page">
      <Course courseId={courseId} />
    </Page>
  );
}

function Course({ courseId }: { courseId: string }) {
  const { value: list, error } = useResource(terms);
  if (!list && !error) return <Waiting />;
  if (!list) {
    return (
      <LoadFailure reason={describeActionError(error)} onRetry={terms.invalidate}>
        {notLoaded()}
      </LoadFailure>
    );
  }
  const course = findCourse(list, courseId);
  const term = course && list.find(({ courses }) => courses.includes(course));
  if (!course || !term) return <EmptyState>{notFound()}</EmptyState>;
  const files = (
    <ButtonLink to="/library" search={{ term: term.id, course: course.id }}>
      {openFiles()}
    </ButtonLink>
  );
  return (
    <>
      <PageHeader>
        <CourseSpine color={course.color} />
        <h1>{course.title}</h1>
        <p>{term.label}</p>
      </PageHeader>
      <EmptyState icon={<FolderOpen />} action={files}>
        {unavailable()}
      </EmptyState>
    </>
  );
}
