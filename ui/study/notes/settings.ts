import type { StudyLanguage } from '#core/prompts/language';
import * as m from '#messages';

/** The host knows two more, which no screen offers. */
export const notesStyles = {
  'slide-by-slide': {
    label: m.study_notes_style_page_by_page,
    description: m.study_notes_style_page_by_page_short,
  },
  'grouped-by-topic': { label: m.study_notes_style_grouped, description: m.study_notes_style_grouped_short },
};

export type NotesStyle = keyof typeof notesStyles;

export const NOTES_STYLES = Object.keys(notesStyles) as NotesStyle[];

export const asNotesStyle = (value: unknown) => NOTES_STYLES.find((style) => style === value);

export interface NotesSettings {
  style: NotesStyle;
  language: StudyLanguage;
}

export const describeSettings = ({ style, language }: NotesSettings) =>
  `${notesStyles[style].label()} · ${language === 'ko' ? m.language_ko() : m.language_en()}`;

/** Told by their title, so that an update doesn't write English sections into Korean notes. */
export function languageOfNotes(content: string): StudyLanguage | undefined {
  if (content.startsWith('# 요약')) return 'ko';
  return content.startsWith('# Summary') ? 'en' : undefined;
}
