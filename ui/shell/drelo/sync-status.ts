import { type DreloSnapshot, isListed, isMissing, mayBeMended } from '#contracts/drelo';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { dateAndTime } from '#shared/date-texts';

const hint = text('Click to sync Drelo', '클릭하여 Drelo 동기화');
const checkSync = text('Check sync', '동기화 확인');
const checking = text('Checking Drelo materials.', 'Drelo 자료를 확인하고 있어요.');
const connectInSettings = text('Connect in Settings', '설정에서 연결');
const incomplete = text('Sync incomplete', '동기화 미완료');
const someFailed = text('Some materials could not sync.', '일부 자료를 가져오지 못했어요.');
const chooseInSettings = text('Choose courses to sync in Settings.', '설정에서 동기화할 수업을 선택하세요.');
const readingDates = text('Checking dates…', '일정 확인 중…');
const datesFollow = text(
  'Materials and deadlines are here. ChatGPT is reading the other dates in announcements and syllabi.',
  '자료와 과제 마감일은 모두 가져왔어요. ChatGPT가 공지와 강의계획서에서 다른 일정을 확인하고 있어요.',
);
const calendar = text('Calendar needs attention', '일정 확인 필요');
const datesUnchecked = text(
  'Files synced; some calendar updates could not be checked. Click to retry sync.',
  '파일은 동기화됐지만 일부 일정은 확인하지 못했어요. 클릭하여 다시 동기화하세요.',
);
const notYet = text('Not synced yet', '동기화 필요');
const lastChecked = text('Last checked: {time}.', '마지막 확인: {time}.');

interface SyncStatus {
  kind: 'loading' | 'syncing' | 'disconnected' | 'partial' | 'empty' | 'dates' | 'pending' | 'synced';
  label: string;
  detail: string;
}

export function describeSyncStatus(state: DreloSnapshot | null): SyncStatus {
  if (!state) return { kind: 'loading', label: checkSync(), detail: hint() };
  if (state.syncing) return { kind: 'syncing', label: common.syncing(), detail: checking() };
  if (!state.connected)
    return { kind: 'disconnected', label: common.connectDrelo(), detail: connectInSettings() };

  const courses = state.courses.filter(({ selected }) => selected);
  // What only the teacher can mend would otherwise stand here all semester.
  const hasFailure =
    state.error ||
    courses.some(mayBeMended) ||
    state.sources.some(
      (source) =>
        isMissing(source) && mayBeMended(source) && courses.some(({ id }) => id === source.courseId),
    );
  if (hasFailure) return { kind: 'partial', label: incomplete(), detail: `${someFailed()} ${hint()}` };
  if (courses.length === 0) {
    // After a semester, the site may list none.
    const canChoose = state.courses.some(isListed);
    return canChoose
      ? { kind: 'empty', label: common.chooseCourses(), detail: chooseInSettings() }
      : { kind: 'synced', label: common.synced(), detail: hint() };
  }
  if (state.readsDates) return { kind: 'dates', label: readingDates(), detail: `${datesFollow()} ${hint()}` };
  if (state.calendarError) return { kind: 'partial', label: calendar(), detail: datesUnchecked() };

  const [earliest] = courses.map(({ lastSyncedAt }) => lastSyncedAt ?? '').sort();
  if (!earliest) return { kind: 'pending', label: notYet(), detail: hint() };
  return {
    kind: 'synced',
    label: common.synced(),
    detail: `${lastChecked({ time: dateAndTime(earliest) })} ${hint()}`,
  };
}
