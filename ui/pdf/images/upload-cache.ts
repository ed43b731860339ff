const CAPACITY = 500;

interface Upload {
  document: WeakRef<object>;
  fingerprint: string;
  done: Promise<void>;
  isPending: boolean;
}

/** Remembers what each path holds, so that only pages with new marks are drawn and stored again. */
export class PageImageUploadCache {
  #uploads = new Map<string, Upload>();

  upload(document: object, path: string, fingerprint: string, task: () => Promise<void>): Promise<void> {
    const previous = this.#uploads.get(path);
    if (previous?.document.deref() === document && previous.fingerprint === fingerprint) return previous.done;

    const done = (previous?.done ?? Promise.resolve()).then(task, task).then(
      () => {
        upload.isPending = false;
        this.#prune();
      },
      (error) => {
        if (this.#uploads.get(path) === upload) this.#uploads.delete(path);
        throw error;
      },
    );
    const upload: Upload = { document: new WeakRef(document), fingerprint, done, isPending: true };
    this.#uploads.set(path, upload);
    return done;
  }

  #prune(): void {
    for (const [path, { isPending }] of this.#uploads) {
      if (this.#uploads.size <= CAPACITY) return;
      if (!isPending) this.#uploads.delete(path);
    }
  }
}
