import { Calendar, Megaphone } from 'lucide-react';
import { text } from '#messages/text';
import { EmptyState } from '../kit/Notice.tsx';

export type UnavailableTab = 'calendar' | 'announcements';

const noCalendar = text(
  'The calendar isn’t available yet. Check your deadlines on your course site.',
  '달력은 아직 사용할 수 없어요. 마감은 수업 사이트에서 확인해 주세요.',
);
const noAnnouncements = text(
  'Announcements aren’t available here yet. Read them on your course site.',
  '공지는 아직 여기에서 볼 수 없어요. 수업 사이트에서 확인해 주세요.',
);

export function UnavailableView({ tab }: { tab: UnavailableTab }) {
  if (tab === 'calendar') return <EmptyState icon={<Calendar />}>{noCalendar()}</EmptyState>;
  return <EmptyState icon={<Megaphone />}>{noAnnouncements()}</EmptyState>;
}
