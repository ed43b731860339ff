import { useId, useState } from 'react';
import { SET_DIFFICULTIES, type SetDifficulty } from '#contracts/practice';
import * as m from '#messages';
import { useStore } from '../../data/store.ts';
import { Button } from '../../kit/Button.tsx';
import { Select } from '../../kit/Field.tsx';
import { Notice } from '../../kit/Notice.tsx';
import {
  difficultyLabels,
  GenerationLanguageSelect,
  QuestionTypeChips,
  StudySetupCard,
} from '../../material/index.ts';
import type { Lecture } from '../tools/generating.ts';
import { type LectureQuestions, QUESTION_COUNTS, type SetSettings } from './lecture-questions.ts';
import { PastPaperAttachments } from './PastPaperAttachments.tsx';
import styles from './questions.module.css';

interface QuestionSetFieldsProps {
  settings: SetSettings;
  onChange(changes: Partial<SetSettings>): void;
}

function QuestionSetFields({ settings, onChange }: QuestionSetFieldsProps) {
  const id = useId();
  return (
    <>
      <div className={styles.selects}>
        <div className={styles.labelled}>
          <label htmlFor={`${id}-difficulty`}>{m.study_difficulty_label()}</label>
          <Select
            id={`${id}-difficulty`}
            value={settings.difficulty}
            onChange={({ target }) => onChange({ difficulty: target.value as SetDifficulty })}
          >
            {SET_DIFFICULTIES.map((level) => (
              <option key={level} value={level}>
                {difficultyLabels[level]()}
              </option>
            ))}
          </Select>
        </div>
        <div className={styles.labelled}>
          <label htmlFor={`${id}-count`}>{m.study_count_label()}</label>
          <Select
            id={`${id}-count`}
            value={settings.count}
            onChange={({ target }) => onChange({ count: Number(target.value) })}
          >
            {QUESTION_COUNTS.map((count) => (
              <option key={count}>{count}</option>
            ))}
          </Select>
        </div>
        <GenerationLanguageSelect
          stacked
          value={settings.language}
          onChange={(language) => onChange({ language })}
        />
      </div>
      <fieldset className={styles.labelled} aria-describedby={`${id}-help`}>
        <legend>{m.study_question_types_label()}</legend>
        <QuestionTypeChips
          types={settings.questionTypes}
          onChange={(questionTypes) => onChange({ questionTypes })}
        />
        <small id={`${id}-help`}>{m.study_question_types_help()}</small>
      </fieldset>
    </>
  );
}

interface QuestionSetSetupCardProps {
  store: LectureQuestions;
  lecture: Lecture;
  onCreate(): void;
}

export function QuestionSetSetupCard({ store, lecture, onCreate }: QuestionSetSetupCardProps) {
  const { settings, papers, snapshot, error } = useStore(store);
  const [uploading, setUploading] = useState(false);
  return (
    <StudySetupCard
      title={m.study_questions_choose_options_title()}
      description={m.study_questions_choose_options_description()}
      hint={m.study_questions_choose_options_hint()}
    >
      <QuestionSetFields settings={settings} onChange={(changes) => store.choose(changes)} />
      <PastPaperAttachments
        {...{ lecture, papers, uploading }}
        onUploading={setUploading}
        onAdd={(paper) => store.addPaper(paper)}
        onRemove={(id) => store.removePaper(id)}
      />
      {error && <Notice failed>{error}</Notice>}
      <Button disabled={uploading} onClick={onCreate}>
        {snapshot ? m.study_create_new_set() : m.study_create_question_set()}
      </Button>
    </StudySetupCard>
  );
}
