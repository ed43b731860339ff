import { useSearch } from '@tanstack/react-router';
import { Calendar, Megaphone } from 'lucide-react';
import type { ReactNode } from 'react';
import { text } from '#messages/text';
import { EmptyState } from '../kit/Notice.tsx';
import { Page, PageHeader } from '../kit/Page.tsx';
import { ArchivedCourses } from './ArchivedCourses.tsx';
import { CoursePage } from './CoursePage.tsx';
import { Home } from './Home.tsx';

const calendar = text('Calendar', '달력');
const noCalendar = text(
  'The calendar isn’t available yet. Check your deadlines on your course site.',
  '달력은 아직 사용할 수 없어요. 마감은 수업 사이트에서 확인해 주세요.',
);
const announcements = text('Announcements', '공지');
const noAnnouncements = text(
  'Announcements aren’t available here yet. Read them on your course site.',
  '공지는 아직 여기에서 볼 수 없어요. 수업 사이트에서 확인해 주세요.',
);

function Unavailable({ title, icon, children }: { title: string; icon: ReactNode; children: string }) {
  return (
    <Page className="course-page">
      <PageHeader>
        <h1>{title}</h1>
      </PageHeader>
      <EmptyState icon={icon}>{children}</EmptyState>
    </Page>
  );
}

export function CoursesPage() {
  const { course, tab } = useSearch({ from: '/courses' });
  if (course) return <CoursePage courseId={course} />;
  switch (tab) {
    case 'calendar':
      return (
        <Unavailable title={calendar()} icon={<Calendar />}>
          {noCalendar()}
        </Unavailable>
      );
    case 'announcements':
      return (
        <Unavailable title={announcements()} icon={<Megaphone />}>
          {noAnnouncements()}
        </Unavailable>
      );
    case 'archived':
      return <ArchivedCourses />;
    default:
      return <Home />;
  }
}
