function builderWith<Data>(validate: (data: unknown) => Data) {
  return {
    /** `next` refuses by throwing; the handler gets what it answers. */
    inputValidator: <Next>(next: (data: unknown) => Next) => builderWith(next),
    handler:
      <Answer>(handle: (call: { data: Data }) => Answer | Promise<Answer>) =>
      async (call?: { data?: unknown }): Promise<Answer> =>
        handle({ data: validate(call?.data) }),
  };
}

/** Builds a service from an input check and a handler. The method only says whether it reads or changes. */
export const createServerFn = (_options: { method: 'GET' | 'POST' }) => builderWith((data) => data);
