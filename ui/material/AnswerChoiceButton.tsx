import { Check } from 'lucide-react';
import { type ComponentProps, type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { singleSpaced } from '#shared/plain-words';
import { Choice, type ChoiceState } from '../kit/Choice.tsx';
import { classes } from '../kit/classes.ts';
import { moveFocus } from '../kit/keyboard.ts';
import { ScreenReaderText } from '../kit/Notice.tsx';
import styles from './blocks.module.css';

export const letterAt = (position: number) => String.fromCharCode('A'.charCodeAt(0) + position);

/** A screen reader would read the drawn parts of these in the wrong order, or as one word. */
const stacked = 'mfrac, msup, msub, msubsup, mtable, msqrt, mroot, mover, munder, munderover';

function spokenText(content: HTMLElement): string {
  const copy = content.cloneNode(true) as HTMLElement;
  for (const formula of copy.querySelectorAll('.katex')) {
    const source = formula.querySelector(stacked) && formula.querySelector('annotation')?.textContent;
    if (source) formula.textContent = source;
    else formula.querySelector('.katex-mathml')?.remove();
  }
  return singleSpaced(copy.textContent);
}

function useAnswerAccessibleName(letter: string, content: ReactNode, statusLabel?: string) {
  const ref = useRef<HTMLSpanElement>(null);
  const [option, setOption] = useState('');
  useEffect(() => {
    if (content && ref.current) setOption(spokenText(ref.current));
  }, [content]);
  return { ref, name: [`${letter}. ${option}`.trim(), statusLabel].filter(Boolean).join('; ') };
}

interface AnswerChoiceButtonProps extends ComponentProps<'button'> {
  letter: string;
  state: ChoiceState;
  selected: boolean;
  context?: 'practice' | 'exam';
  /** Is read after the option, such as "Your answer, correct". */
  statusLabel?: string;
}

export function AnswerChoiceButton(props: AnswerChoiceButtonProps) {
  const { letter, state, selected, context, statusLabel, className, children, ...button } = props;
  const { ref, name } = useAnswerAccessibleName(letter, children, statusLabel);
  const isExam = context === 'exam';
  return (
    <Choice
      mark={isExam && selected ? <Check /> : letter}
      chosen={selected}
      verdict={state}
      className={classes('study-answer-option', className)}
      aria-label={name}
      data-bui-answer-choice
      data-mivex-choice={isExam ? undefined : ''}
      data-mivex-exam-choice={isExam ? '' : undefined}
      {...button}
    >
      <span ref={ref} data-answer-content>
        {children}
      </span>
      {statusLabel && <ScreenReaderText>{statusLabel}</ScreenReaderText>}
    </Choice>
  );
}

const moveThroughChoices = (event: KeyboardEvent<HTMLElement>) =>
  moveFocus(event, [...event.currentTarget.querySelectorAll<HTMLElement>('[data-bui-answer-choice]')], {
    wrap: true,
  });

/** The options of one question. The arrow keys move through them. */
export function AnswerChoices({ className, ...props }: ComponentProps<'fieldset'>) {
  return (
    <fieldset className={classes(styles.choices, className)} onKeyDown={moveThroughChoices} {...props} />
  );
}
