import { Check } from 'lucide-react';
import { useState } from 'react';
import type { DreloCourse } from '#contracts/drelo';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { useToday } from '../data/clock.ts';
import { changeDrelo, useDreloStatus } from '../data/drelo.ts';
import { useOperation } from '../data/operation.ts';
import { callLocalService } from '../data/services.ts';
import { Button } from '../kit/Button.tsx';
import { LoadFailure, Notice } from '../kit/Notice.tsx';
import { Waiting } from '../kit/Waiting.tsx';
import { DreloConnectForm, offeredCourses, selectedRemoteIds, TermCourseChoices } from '../settings/index.ts';
import styles from './OnboardingPage.module.css';

const checking = text('Checking your connection…', '연결 확인 중…');
const notLoaded = text('Could not load your connection.', '연결을 불러오지 못했어요.');
const connectedAs = text('{account} · Drelo connected', '{account} · Drelo 연결됨');
const noCourses = text(
  'No enrolled courses yet. You can check again in Settings later.',
  '아직 수강 과목이 없어요. 나중에 설정에서 다시 확인할 수 있어요.',
);
const changeAnytime = text(
  'You can change which courses sync in Settings anytime.',
  '설정에서 언제든 동기화할 수업을 바꿀 수 있어요.',
);
const goOn = text('Continue', '계속');
export const gettingReady = text('Getting ready…', '준비 중…');
const notSetUp = text(
  'Could not finish setup. Your saved token is kept. Please try again.',
  '설정을 마치지 못했어요. 저장한 토큰은 유지돼요. 다시 시도해 주세요.',
);

const setUniversity = callLocalService('lib/onboarding:setUniversity');

/** Derived, because a change of language reloads the page. */
function savedOrOffered(courses: DreloCourse[], today: string): number[] {
  const saved = selectedRemoteIds(courses);
  return saved.length > 0 ? saved : offeredCourses(courses, today).map(({ remoteId }) => remoteId);
}

export function CoursesStep({ onDone }: { onDone(): void }) {
  const { state, error: loadError, refresh } = useDreloStatus();
  const { busy, error, run } = useOperation();
  const [pending, setPending] = useState<number[] | null>(null);
  const today = useToday();

  if (!state) {
    if (!loadError) return <Waiting label={checking()} />;
    return <LoadFailure onRetry={refresh}>{notLoaded()}</LoadFailure>;
  }

  const { account, courses } = state;
  const selection = pending ?? savedOrOffered(courses, today);

  async function connect(token: string, siteUrl: string) {
    await changeDrelo({ action: 'connect', token, siteUrl });
  }

  async function saveSelection() {
    await changeDrelo({ action: 'select', ids: selection });
    const outcome = await setUniversity({ data: { universityCode: 'TARVEL' } });
    if ('error' in outcome) throw new Error(outcome.error);
    onDone();
  }

  if (!state.connected) return <DreloConnectForm siteUrl={state.siteUrl} onConnect={connect} />;
  return (
    <>
      <p role="status" className={styles.status}>
        <Check />
        {connectedAs({ account: account ?? '' })}
      </p>
      {courses.length > 0 ? (
        <fieldset disabled={busy}>
          <legend>{common.coursesToSync()}</legend>
          <div className={styles.courses}>
            <TermCourseChoices showChosen courses={courses} selected={selection} onChange={setPending} />
          </div>
        </fieldset>
      ) : (
        <Notice>{noCourses()}</Notice>
      )}
      {error && <Notice failed>{error}</Notice>}
      <Button size="lg" disabled={busy} onClick={() => run(saveSelection, () => notSetUp())}>
        {busy ? gettingReady() : goOn()}
      </Button>
      {courses.length > 0 && <small>{changeAnytime()}</small>}
    </>
  );
}
