import { useEffect, useState } from 'react';
import type { MockExamListItem } from '#contracts/mock-exams';
import * as m from '#messages';
import { examCreations, useMockExamBusyCount } from '../../data/exam-creations.ts';
import { deleteMockExam, EXAM_POLL_MS } from '../../data/mock-exams.ts';
import { Store, useStore } from '../../data/store.ts';
import { listMockExams } from '../../data/study-services.ts';
import { toast } from '../../kit/toast.tsx';

class ExamList extends Store<{ exams?: MockExamListItem[]; error?: string }> {
  #loads = 0;

  /** Shows placeholders while the list loads, and an error if that fails. */
  load = (): void => {
    this.set({ exams: undefined, error: undefined });
    this.refresh();
  };

  /** If loads overlap, only the latest one counts. After a failure, a list that is shown stays. */
  refresh = async (): Promise<void> => {
    const load = ++this.#loads;
    const answer = await listMockExams().catch(() => ({ error: m.my_exams_err_load() }));
    if (load !== this.#loads) return;
    if ('exams' in answer) this.set({ exams: answer.exams, error: undefined });
    else if (!this.state.exams) this.set({ error: answer.error });
  };

  async delete(id: string): Promise<void> {
    try {
      await deleteMockExam(id);
      this.set({ exams: this.state.exams?.filter((exam) => exam.id !== id) });
      this.refresh();
    } catch {
      toast.error(m.my_exams_err_delete());
    }
  }
}

/** The student's exams, kept up to date while one of them is being written. */
export function useExamList() {
  const [list] = useState(() => new ExamList({}));
  const { exams, error } = useStore(list);
  const isBusy = useMockExamBusyCount() > 0 || exams?.some(({ status }) => status === 'generating');
  useEffect(() => {
    list.load();
    return examCreations.subscribe(list.refresh);
  }, [list]);
  useEffect(() => {
    const timer = isBusy ? setInterval(list.refresh, EXAM_POLL_MS) : undefined;
    return () => clearInterval(timer);
  }, [list, isBusy]);
  return { list, exams, error };
}
