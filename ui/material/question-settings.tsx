// What a set of practice questions and a mock exam are both asked for with.
import { Check } from 'lucide-react';
import { SET_DIFFICULTIES } from '#contracts/practice';
import { QUESTION_TYPES, type QuestionType } from '#core/schemas/questions';
import * as m from '#messages';
import { Button } from '../kit/Button.tsx';
import { Chips } from '../kit/Choice.tsx';

export const difficultyLabels = {
  mixed: m.study_difficulty_mixed,
  easy: m.study_difficulty_easy,
  medium: m.study_difficulty_medium,
  hard: m.study_difficulty_hard,
};

/** Of one question, as it is stored. */
export function difficultyWord(difficulty: string | null): string | undefined {
  const level = SET_DIFFICULTIES.find((known) => known === difficulty);
  return level && difficultyLabels[level]().toLowerCase();
}

export const questionTypeLabels = {
  multiple_choice: m.study_question_type_multiple_choice,
  true_false: m.study_question_type_true_false,
  free_response: m.study_question_type_free_response,
  fill_blank: m.study_question_type_fill_blank,
};

export const paperPagesText = (count: number) =>
  count === 1 ? m.study_papers_page_count_one() : m.study_papers_page_count_other({ count });

interface QuestionTypeChipsProps {
  /** In the order in which they were chosen. The last one stays. */
  types: QuestionType[];
  onChange(types: QuestionType[]): void;
}

export function QuestionTypeChips({ types, onChange }: QuestionTypeChipsProps) {
  function toggle(type: QuestionType) {
    if (!types.includes(type)) onChange([...types, type]);
    else if (types.length > 1) onChange(types.filter((chosen) => chosen !== type));
  }
  return (
    <Chips>
      {QUESTION_TYPES.map((type) => (
        <Button
          key={type}
          variant="outline"
          size="sm"
          aria-pressed={types.includes(type)}
          onClick={() => toggle(type)}
        >
          {types.includes(type) && <Check size={14} />}
          {questionTypeLabels[type]()}
        </Button>
      ))}
    </Chips>
  );
}
