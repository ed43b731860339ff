import { useNavigate } from '@tanstack/react-router';
import { type SetStateAction, useCallback, useMemo, useRef, useState } from 'react';
import { seoulDate } from '#shared/seoul';
import { changeDrelo } from '../../data/drelo.ts';
import type { CourseViewProps } from '../course-data.ts';
import { sourceLink } from '../links.ts';
import { DayAgenda, MonthAgenda } from './Agenda.tsx';
import { type EventActions, EventActionsContext } from './actions.ts';
import styles from './calendar.module.css';
import { calendarEntries } from './entries.ts';
import { MonthGrid } from './MonthGrid.tsx';

export function CourseCalendar({ data, courses, courseId, now }: CourseViewProps) {
  const { events, sources, connected, calendarAI } = data.drelo;
  const today = seoulDate(now);
  const [month, setMonth] = useState(today.slice(0, 7));
  const [day, setDay] = useState<string | null>(null);
  // A calendar that is left open goes on to the new month.
  const [lastToday, setLastToday] = useState(today);
  if (today !== lastToday) {
    setLastToday(today);
    if (!day && month === lastToday.slice(0, 7)) setMonth(today.slice(0, 7));
  }
  const entries = useMemo(
    () => calendarEntries(events, sources, courses, now),
    [events, sources, courses, now],
  );
  const agenda = useRef<HTMLDivElement>(null);
  const navigate = useNavigate();

  const show = useCallback((nextMonth: SetStateAction<string>, nextDay: string | null = null) => {
    setMonth(nextMonth);
    setDay(nextDay);
  }, []);

  /** Call it when the focused element may have left the agenda. */
  function keepFocusInAgenda() {
    requestAnimationFrame(() => {
      if (document.activeElement === document.body) agenda.current?.focus({ preventScroll: true });
    });
  }

  const actions: EventActions = {
    openSource: (sourceId) => navigate(sourceLink(data, sourceId, courseId)),
    async complete(eventId, completed) {
      await changeDrelo({ action: 'set-event-completed', eventId, completed });
      keepFocusInAgenda();
    },
  };
  function leaveDay() {
    setDay(null);
    keepFocusInAgenda();
  }
  return (
    <EventActionsContext value={actions}>
      <div className={styles.calendar}>
        <MonthGrid
          entries={entries}
          month={month}
          chosenDay={day}
          today={today}
          onShow={show}
          hasExams={!connected || calendarAI === true}
        />
        <div ref={agenda} tabIndex={-1} className={styles.agenda}>
          {day ? (
            <DayAgenda entries={entries} period={day} today={today} onBack={leaveDay} />
          ) : (
            <MonthAgenda entries={entries} month={month} now={now} />
          )}
        </div>
      </div>
    </EventActionsContext>
  );
}
