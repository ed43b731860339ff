import { Folder } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { useMockExamBusyCount } from '../../data/exam-creations.ts';
import type { LibraryFolder } from '../../data/folders.ts';
import { useShortcutLabel } from '../../data/shortcuts.ts';
import { moveFocus } from '../../kit/keyboard.ts';
import { MockExamBusySpinner } from '../../kit/MockExamBusySpinner.tsx';
import { AssistantHistory } from '../Assistant.tsx';
import type { AssistantTarget } from '../assistant-target.ts';
import type { Navigation } from '../navigation.ts';
import { destinations, type Place, screenNames } from '../place.ts';
import { NavItem } from './NavItem.tsx';
import { RecentFiles } from './RecentFiles.tsx';
import { Semesters } from './Semesters.tsx';
import styles from './Sidebar.module.css';

const sidebarLabel = text('Library navigation', '라이브러리 탐색');
const navigationLabel = text('Navigation', '탐색');

function moveThroughEntries(event: KeyboardEvent<HTMLElement>) {
  const entries = event.currentTarget.querySelectorAll<HTMLElement>(
    'a, button[aria-expanded]:enabled:not([aria-haspopup]), [data-sidebar-entry]',
  );
  moveFocus(
    event,
    [...entries].filter((entry) => !entry.closest('[hidden]')),
  );
}

function entry(name: keyof typeof destinations, current: boolean) {
  const { icon: Icon } = destinations[name];
  return { icon: <Icon />, current, children: screenNames[name]() };
}

interface SidebarProps {
  place: Place;
  navigation: Navigation;
  assistant: AssistantTarget;
}

export function Sidebar({ place, navigation, assistant }: SidebarProps) {
  const { screen } = place;
  const settingsKeys = useShortcutLabel('settings');
  const isWritingExam = useMockExamBusyCount() > 0;
  const isLibraryRoot = place.path === '/library' && screen === 'library' && !place.folder;
  return (
    <aside id="desktop-sidebar" aria-label={sidebarLabel()} className={styles.sidebar}>
      <nav aria-label={navigationLabel()} onKeyDown={moveThroughEntries}>
        <NavItem
          {...destinations.home.link}
          {...entry('home', screen === 'home' || screen === 'announcements')}
        />
        <NavItem {...destinations.calendar.link} {...entry('calendar', screen === 'calendar')} />
        <NavItem {...destinations.timetable.link} {...entry('timetable', screen === 'timetable')} />
        <NavItem
          to="/library"
          search={{ term: navigation.selectedTermId }}
          {...entry('library', isLibraryRoot)}
        />
        <NavItem
          {...destinations.exams.link}
          {...entry('exams', screen === 'exams')}
          status={isWritingExam && <MockExamBusySpinner />}
        />
        <NavItem
          {...destinations.assistant.link}
          {...entry('assistant', screen === 'assistant')}
          onClick={assistant.keep}
        />
        {screen === 'assistant' && <AssistantHistory target={assistant} />}
        <div hidden={screen === 'assistant'}>
          <RecentFiles openId={place.documentId} terms={navigation.terms} />
          <Semesters place={place} navigation={navigation} />
          <Folders place={place} folders={navigation.folders} />
        </div>
      </nav>
      <footer>
        <NavItem
          {...destinations.settings.link}
          {...entry('settings', screen === 'settings')}
          keys={settingsKeys}
        />
      </footer>
    </aside>
  );
}

function Folders({ place, folders }: { place: Place; folders: LibraryFolder[] }) {
  const topLevel = folders.filter(({ courseId, parentFolderId }) => !courseId && !parentFolderId);
  let open = place.path === '/library' ? folders.find(({ id }) => id === place.folder) : undefined;
  while (open?.parentFolderId) open = folders.find(({ id }) => id === open?.parentFolderId);
  if (!topLevel.length) return null;
  return (
    <section aria-label={common.folders()}>
      <div className={styles.label}>{common.folders()}</div>
      {topLevel.map(({ id, name }) => (
        <NavItem
          key={id}
          to="/library"
          search={{ folder: id }}
          icon={<Folder />}
          title={name}
          current={open?.id === id}
        >
          {name}
        </NavItem>
      ))}
    </section>
  );
}
