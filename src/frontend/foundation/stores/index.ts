/** What several screens remember together, and the registry that forgets it at sign-out. */
export { createStore } from './createStore';
export { useMainChatStore } from './mainChat';
export { guardSession, type ResetScope, registerReset, runResets } from './resets';
