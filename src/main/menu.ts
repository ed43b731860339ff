import type { Notices } from '#contracts/bridge';
import type { Locale } from '#messages/text';
import { SHORTCUTS, type ShortcutAction, type ShortcutBindings, shortcutBinding } from '#shared/shortcuts';
import { writeFeedback } from './feedback.ts';
import type { Host } from './host.ts';
import type { Command, Menu, MenuItem, MenuRole } from './platform/port.ts';
import { readLocale, readShortcuts } from './preferences.ts';

/** Builds the menu anew from what is stored. While a shortcut is recorded, every key must reach the page. */
export function refreshMenu(host: Host, recording = false): void {
  const locale = readLocale(host.database, host.desktop.systemLocale);
  host.desktop.setMenu(applicationMenu(host, locale, recording ? null : readShortcuts(host.database)));
}

function applicationMenu(host: Host, locale: Locale, bindings: ShortcutBindings | null): Menu[] {
  const say = (en: string, ko: string) => (locale === 'ko' ? ko : en);
  const role = (role: MenuRole, en: string, ko: string): MenuItem => ({ role, label: say(en, ko) });
  const labelled = (action: ShortcutAction, label: string): Command => ({
    label,
    accelerator: bindings ? shortcutBinding(action, bindings) : undefined,
    notice: ['app:command', action] satisfies [keyof Notices, ...Notices['app:command']],
  });
  const command = (action: ShortcutAction, en: string, ko: string) => labelled(action, say(en, ko));

  const app: MenuItem[] = [
    role('about', 'About Mivex', 'Mivex에 관하여'),
    'separator',
    command('settings', 'Settings…', '설정…'),
    'separator',
    role('services', 'Services', '서비스'),
    'separator',
    role('hide', 'Hide Mivex', 'Mivex 가리기'),
    role('hideOthers', 'Hide Others', '기타 가리기'),
    role('unhide', 'Show All', '모두 보기'),
    'separator',
    role('quit', 'Quit Mivex', 'Mivex 종료'),
  ];
  const file: MenuItem[] = [
    command('import', 'Import Lecture Files…', '강의 자료 가져오기…'),
    command('commands', 'Search Files, Courses and Commands…', '파일, 수업 및 명령 검색…'),
    'separator',
    role('close', 'Close Window', '윈도우 닫기'),
  ];
  const edit: MenuItem[] = [
    command('undo', 'Undo', '실행 취소'),
    command('redo', 'Redo', '다시 실행'),
    'separator',
    role('cut', 'Cut', '오려두기'),
    role('copy', 'Copy', '복사하기'),
    role('paste', 'Paste', '붙여넣기'),
    role('selectAll', 'Select All', '전체 선택'),
    'separator',
    command('find', 'Find…', '찾기…'),
    command('find-next', 'Find Next', '다음 찾기'),
    command('find-previous', 'Find Previous', '이전 찾기'),
  ];
  const studyTools = SHORTCUTS.filter(({ id }) => id.startsWith('study-'));
  const view: MenuItem[] = [
    command('sidebar', 'Toggle Sidebar', '사이드바 보기/가리기'),
    'separator',
    command('library', 'Library', '라이브러리'),
    command('timetable', 'Timetable', '시간표'),
    command('exams', 'My Exams', '내 시험'),
    'separator',
    command('home', 'Home', '홈'),
    command('calendar', 'Calendar', '달력'),
    command('assistant', 'AI Assistant', 'AI 어시스턴트'),
    'separator',
    ...studyTools.map(({ id, label }) => labelled(id, label({}, { locale }))),
    'separator',
    role('resetZoom', 'Actual Size', '실제 크기'),
    role('zoomIn', 'Zoom In', '확대'),
    role('zoomOut', 'Zoom Out', '축소'),
    role('togglefullscreen', 'Toggle Full Screen', '전체 화면 전환'),
  ];
  const help: MenuItem[] = [
    command('shortcuts', 'Keyboard Shortcuts…', '키보드 단축키…'),
    { label: say('Feedback…', '의견 보내기…'), choose: () => writeFeedback(host, locale) },
  ];
  return [
    { label: 'Mivex', items: app },
    { label: say('File', '파일'), items: file },
    { label: say('Edit', '편집'), items: edit },
    { label: say('View', '보기'), items: view },
    { role: 'windowMenu' },
    { label: say('Help', '도움말'), role: 'help', items: help },
  ];
}
