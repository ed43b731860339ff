import { trackLongWork } from './pending-saves.ts';
import { Store, useStore } from './store.ts';

/** Counts the exams that this page has asked for and that are still being written. */
class ExamCreations extends Store<{ count: number }> {
  async track<Result>(creation: Promise<Result>): Promise<Result> {
    this.set({ count: this.state.count + 1 });
    return trackLongWork('writing', creation).finally(() => this.set({ count: this.state.count - 1 }));
  }
}

export const examCreations = new ExamCreations({ count: 0 });

export const useMockExamBusyCount = () => useStore(examCreations).count;
