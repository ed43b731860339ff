import { useState } from 'react';
import { describeActionError } from './errors.ts';

/** One request of a screen at a time: whether it runs, and why the last one failed. */
export function useOperation() {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');

  async function run(work: () => Promise<unknown>, describe = describeActionError): Promise<void> {
    if (busy) return;
    setBusy(true);
    setError('');
    try {
      await work();
    } catch (failure) {
      setError(describe(failure));
    } finally {
      setBusy(false);
    }
  }
  return { busy, error, setError, run };
}
