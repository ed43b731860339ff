export { ChatGptSettings, type ChatGptStatus } from './ChatGptSettings.tsx';
export { LanguageSelect } from './choices.tsx';
export { SettingsPage } from './SettingsPage.tsx';
export { ShortcutList } from './ShortcutList.tsx';
