export { ChatGptSettings } from './ChatGptSettings.tsx';
export { LanguageSetting } from './choices.tsx';
export { DreloConnectForm, offeredCourses, selectedRemoteIds, TermCourseChoices } from './drelo/index.ts';
export { SettingsPage } from './SettingsPage.tsx';
export { ShortcutList } from './ShortcutList.tsx';
