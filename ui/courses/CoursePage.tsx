import * as common from '#messages/common';
import { text } from '#messages/text';
import { useNow } from '../data/clock.ts';
import { ButtonLink } from '../kit/Button.tsx';
import { CourseSpine } from '../kit/CourseMark.tsx';
import { Link } from '../kit/Link.tsx';
import { Page, PageHeader } from '../kit/Page.tsx';
import { Waiting } from '../kit/Waiting.tsx';
import { CourseNotices } from './CourseNotices.tsx';
import { CourseView, type View } from './CourseView.tsx';
import { CourseViewTabs } from './CourseViewTabs.tsx';
import { useCourseData } from './course-data.ts';

const notFound = text('Course not found', '수업을 찾을 수 없어요');

const homeLink = { to: '/courses', activeOptions: { exact: true } } as const;

function CourseNotFound() {
  return (
    <Page className="course-page">
      <PageHeader>
        <h1>{notFound()}</h1>
      </PageHeader>
      <ButtonLink {...homeLink} variant="outline">
        {common.backToHome()}
      </ButtonLink>
    </Page>
  );
}

export function CoursePage({ courseId, view }: { courseId: string; view: View }) {
  const { data, loadError } = useCourseData();
  const now = useNow();
  const notices = <CourseNotices drelo={data?.drelo} loadError={loadError} />;
  if (!data) return <Page className="course-page">{loadError ? notices : <Waiting />}</Page>;
  const course = data.records.find(({ id }) => id === courseId);
  if (!course) return <CourseNotFound />;
  return (
    <Page className="course-page">
      <PageHeader
        breadcrumb={<Link {...homeLink}>{common.home()}</Link>}
        navigation={<CourseViewTabs courseId={courseId} active={view} />}
      >
        <CourseSpine color={course.color} />
        <h1>{course.title}</h1>
        <p>{course.term}</p>
      </PageHeader>
      {notices}
      <CourseView key={courseId} view={view} data={data} courses={[course]} courseId={courseId} now={now} />
    </Page>
  );
}
