import { type ReactNode, useEffect, useRef, useState } from 'react';
import { text } from '#messages/text';
import { useDreloStatus } from '../data/drelo.ts';
import { LanguageSetting } from '../settings/index.ts';
import { ChatGptStep } from './ChatGptStep.tsx';
import { CoursesStep } from './CoursesStep.tsx';
import styles from './OnboardingPage.module.css';

const welcome = {
  courses: {
    title: text('Start with your courses', '수업을 연결하고 시작하세요'),
    lead: text(
      'Bring your Drelo files, announcements, and deadlines into one place.',
      'Drelo의 강의 자료, 공지, 마감 일정을 한곳에서 확인하세요.',
    ),
  },
  chatgpt: {
    title: text('Connect ChatGPT to Mivex', 'ChatGPT 연결하기'),
    lead: text(
      'Ask AI Assistant about your courses and schedule, chat with Tutor, and create summaries and practice questions. You can also connect later in Settings.',
      'AI 어시스턴트에게 수업과 일정을 물어보고, 튜터와 대화하거나 요약과 연습 문제를 만들 수 있어요. 나중에 설정에서 연결해도 돼요.',
    ),
  },
};

type Stage = keyof typeof welcome;

export function OnboardingPage() {
  const [stage, setStage] = useState<Stage>('courses');
  return (
    <WelcomeFrame stage={stage}>
      {stage === 'courses' ? (
        <CoursesStep onDone={() => setStage('chatgpt')} />
      ) : (
        <ChatGptStep onEditCourses={() => setStage('courses')} />
      )}
    </WelcomeFrame>
  );
}

function WelcomeFrame({ stage, children }: { stage: Stage; children: ReactNode }) {
  const heading = useRef<HTMLHeadingElement>(null);
  const isConnected = useDreloStatus().state?.connected;
  // The control that led here is gone, and would take the focus with it.
  useEffect(() => {
    if (stage === 'chatgpt' || isConnected) heading.current?.focus();
  }, [stage, isConnected]);

  return (
    <div className={styles.welcome}>
      <header>
        <b>Mivex</b>
        <LanguageSetting className={styles.language} />
      </header>
      <main>
        <hgroup>
          <h1 ref={heading} tabIndex={-1}>
            {welcome[stage].title()}
          </h1>
          <p>{welcome[stage].lead()}</p>
        </hgroup>
        {children}
      </main>
    </div>
  );
}
