import { useSearch } from '@tanstack/react-router';
import { CoursePage } from './CoursePage.tsx';
import { Home } from './Home.tsx';

export function CoursesPage() {
  const { course, tab, term } = useSearch({ from: '/courses' });
  const view = tab === 'calendar' || tab === 'announcements' ? tab : 'overview';
  if (course) return <CoursePage courseId={course} view={view} />;
  return <Home term={term} view={tab === 'archived' ? tab : view} />;
}
