import { create, type StateCreator, type StoreApi, type UseBoundStore } from 'zustand';
import { type ResetScope, registerReset } from './resets';

/** A store that returns to its initial state when its scope is reset. */
export function createStore<State>(
  scope: ResetScope,
  define: StateCreator<State>,
): UseBoundStore<StoreApi<State>> {
  const store = create<State>(define);
  registerReset(scope, () => store.setState(store.getInitialState(), true));
  return store;
}
