import * as common from '#messages/common';
import { text } from '#messages/text';
import { LinkTabs, TabLink } from '../kit/Tabs.tsx';
import { type CourseTab, courseView } from './links.ts';

const courseViews = text('Course views', '수업 보기');

const tabs = [
  ['overview', text('Overview', '개요')],
  ['files', text('Files', '파일')],
  ['calendar', text('Deadlines', '마감 일정')],
  ['announcements', common.announcements],
] as const;

export function CourseViewTabs({ courseId, active }: { courseId: string; active: CourseTab }) {
  return (
    <LinkTabs label={courseViews()}>
      {tabs.map(([tab, label]) => (
        <TabLink key={tab} {...courseView(courseId, tab)} aria-current={tab === active ? 'page' : undefined}>
          {label()}
        </TabLink>
      ))}
    </LinkTabs>
  );
}
