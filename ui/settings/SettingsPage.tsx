import { text } from '#messages/text';
import { Page, PageHeader, SettingsSection } from '../kit/Page.tsx';
import { ChatGptSettings } from './ChatGptSettings.tsx';
import { AppearanceSetting, appearanceLabel, LanguageSetting, languageLabel } from './choices.tsx';
import { DreloConnectionSettings, MacNotificationSettings } from './drelo/index.ts';
import { ShortcutSettingsSection } from './ShortcutSettings.tsx';

const title = text('Settings', '설정');

export function SettingsPage() {
  return (
    <Page narrow data-mivex-page className="desktop-settings">
      <PageHeader>
        <h1>{title()}</h1>
      </PageHeader>
      <SettingsSection title="Drelo / Canvas" id="drelo-settings">
        <DreloConnectionSettings />
      </SettingsSection>
      <SettingsSection title="ChatGPT" id="chatgpt-settings">
        <ChatGptSettings />
      </SettingsSection>
      <MacNotificationSettings />
      <SettingsSection single title={appearanceLabel()} id="appearance-settings">
        <AppearanceSetting />
      </SettingsSection>
      <SettingsSection single title={languageLabel()} id="language-settings">
        <LanguageSetting />
      </SettingsSection>
      <ShortcutSettingsSection />
    </Page>
  );
}
