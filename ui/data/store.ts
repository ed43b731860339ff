import { useSyncExternalStore } from 'react';

/** State that lives outside of a screen: it outlasts the screen, or only a small part of it should render again. */
export class Store<State extends object> {
  readonly #listeners = new Set<() => void>();
  #state: State;

  constructor(state: State) {
    this.#state = state;
  }

  get state(): State {
    return this.#state;
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  protected set(changes: Partial<State>): void {
    this.#state = { ...this.#state, ...changes };
    for (const listener of this.#listeners) listener();
  }
}

/** Renders again when what `pick` returns has changed, so that must not be a new object. */
export function useStoreValue<State extends object, Value>(
  store: Store<State>,
  pick: (state: State) => Value,
) {
  return useSyncExternalStore(store.subscribe, () => pick(store.state));
}

export const useStore = <State extends object>(store: Store<State>) => useStoreValue(store, (state) => state);
