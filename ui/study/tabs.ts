import { CircleQuestionMark, Layers, type LucideIcon, MessageCircle, NotebookText } from 'lucide-react';
import * as m from '#messages';
import { text } from '#messages/text';
import type { StudyTab } from '../data/events.ts';

export const STUDY_TABS: readonly StudyTab[] = ['summary', 'flashcards', 'questions', 'tutor'];

export const isStudyTab = (value: unknown): value is StudyTab => STUDY_TABS.some((tab) => tab === value);

export const studyTabIcons: Record<StudyTab, LucideIcon> = {
  summary: NotebookText,
  flashcards: Layers,
  questions: CircleQuestionMark,
  tutor: MessageCircle,
};

export const studyTabLabels: Record<StudyTab, () => string> = {
  summary: m.study_tab_summary,
  flashcards: m.study_tab_flashcards,
  questions: m.study_tab_questions,
  tutor: text('Tutor', '튜터'),
};
