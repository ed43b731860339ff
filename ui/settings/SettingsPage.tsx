import * as m from '#messages';
import * as common from '#messages/common';
import { Page, PageHeader, SettingsSection } from '../kit/Page.tsx';
import { ChatGptSettings } from './ChatGptSettings.tsx';
import { AppearanceSetting, appearanceLabel, LanguageSetting } from './choices.tsx';
import { DreloConnectionSettings, MacNotificationSettings } from './drelo/index.ts';
import { ShortcutSettingsSection } from './ShortcutSettings.tsx';

export function SettingsPage() {
  return (
    <Page narrow data-mivex-page className="desktop-settings">
      <PageHeader>
        <h1>{common.settings()}</h1>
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
      <SettingsSection single title={m.language_label()} id="language-settings">
        <LanguageSetting />
      </SettingsSection>
      <ShortcutSettingsSection />
    </Page>
  );
}
