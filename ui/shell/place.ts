import { useMatches } from '@tanstack/react-router';
import {
  Calendar,
  House,
  LibraryBig,
  ListChecks,
  MessageCircle,
  Settings,
  SquareChartGantt,
} from 'lucide-react';
import * as common from '#messages/common';
import { text } from '#messages/text';

export const screenNames = {
  home: common.home,
  calendar: common.calendar,
  announcements: common.announcements,
  archived: common.archivedCourses,
  course: common.course,
  timetable: common.timetable,
  library: common.library,
  exams: common.myExams,
  assistant: common.assistant,
  study: text('Study workspace', '학습 공간'),
  settings: common.settings,
};

/** The screens that both the sidebar and a command lead to. */
export const destinations = {
  home: { icon: House, link: { to: '/courses' } },
  calendar: { icon: Calendar, link: { to: '/courses', search: { tab: 'calendar' } } },
  timetable: { icon: SquareChartGantt, link: { to: '/timetable' } },
  library: { icon: LibraryBig, link: { to: '/library' } },
  exams: { icon: ListChecks, link: { to: '/library', search: { view: 'exams' } } },
  assistant: { icon: MessageCircle, link: { to: '/assistant' } },
  settings: { icon: Settings, link: { to: '/settings' } },
} as const;

type Search = Partial<Record<'view' | 'term' | 'course' | 'folder' | 'tab', string>>;

/** Where the student is. */
export interface Place extends Search {
  path: string;
  screen: keyof typeof screenNames;
  documentId?: string;
}

function screenAt(path: string, { view, course, tab }: Search): Place['screen'] {
  if (path.startsWith('/study/')) return 'study';
  if (path.startsWith('/mock-exams/') || (path === '/library' && view === 'exams')) return 'exams';
  if (path === '/assistant') return 'assistant';
  if (path === '/settings') return 'settings';
  if (path === '/timetable') return 'timetable';
  if (course) return 'course';
  if (path !== '/courses') return 'library';
  return tab === 'calendar' || tab === 'archived' || tab === 'announcements' ? tab : 'home';
}

/** Of the screen that is shown, so that the frame changes together with it, not while it still loads. */
export function usePlace(): Place {
  const shown = useMatches().at(-1);
  const path = shown?.pathname ?? '/';
  const search: Search = shown?.search ?? {};
  const documentId = shown?.routeId === '/study/$documentId' ? shown.params.documentId : undefined;
  return { ...search, path, documentId, screen: screenAt(path, search) };
}

export const shellTitle = (place: Place) => screenNames[place.screen]();
