// A download or conversion goes on while its card isn't shown, and the card shows its state again later.
import { describeActionError } from '../../data/errors.ts';
import { Store, useStoreValue } from '../../data/store.ts';
import type { CourseFile } from './files.ts';

const idle = { busy: false, error: '' };

class FileOperations extends Store<Record<string, typeof idle>> {
  async run(key: string, work: () => Promise<unknown>): Promise<void> {
    if (this.state[key]?.busy) return;
    this.set({ [key]: { busy: true, error: '' } });
    const error = await work().then(
      () => '',
      (failure) => describeActionError(failure),
    );
    this.set({ [key]: { busy: false, error } });
  }
}

const operations = new FileOperations({});

/** Each version has its own state, so an error about the last version goes when a new one arrives. */
export function useFileOperation({ id, versions }: CourseFile) {
  const key = `${id}:${versions.length}`;
  const operation = useStoreValue(operations, (state) => state[key] ?? idle);
  return { ...operation, run: (work: () => Promise<unknown>) => operations.run(key, work) };
}
