import { useSearch } from '@tanstack/react-router';
import { text } from '#messages/text';
import { Page, PageHeader } from '../kit/Page.tsx';
import { ArchivedCourses } from './ArchivedCourses.tsx';
import { CoursePage } from './CoursePage.tsx';
import { Home } from './Home.tsx';
import { UnavailableView } from './UnavailableView.tsx';

const headings = { calendar: text('Calendar', '달력'), announcements: text('Announcements', '공지') };

export function CoursesPage() {
  const { course, tab, term } = useSearch({ from: '/courses' });
  const view = tab === 'calendar' || tab === 'announcements' ? tab : 'overview';
  if (course) return <CoursePage courseId={course} tab={view} />;
  if (tab === 'archived') return <ArchivedCourses />;
  if (view === 'overview') return <Home term={term} />;
  return (
    <Page className="course-page">
      <PageHeader>
        <h1>{headings[view]()}</h1>
      </PageHeader>
      <UnavailableView tab={view} />
    </Page>
  );
}
