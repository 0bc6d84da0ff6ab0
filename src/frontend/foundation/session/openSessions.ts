import { create } from 'zustand';

/** The sessions whose end the servers have not confirmed. */
export interface OpenSessions {
  zulvo: boolean;
  telegram: boolean;
}

interface OpenSessionsNotice extends OpenSessions {
  /** The user has read the notice. */
  onRead(): void;
}

/** What the window has to tell before the program quits. Not reset at sign-out, which causes it. */
export const useOpenSessionsStore = create<{ notice: OpenSessionsNotice | null }>(() => ({ notice: null }));

/** Tells the user which sessions may still be open. Resolves when they have read it, or if there are none. */
export async function reportOpenSessions(sessions: OpenSessions): Promise<void> {
  if (!sessions.zulvo && !sessions.telegram) return;
  await new Promise<void>((onRead) => useOpenSessionsStore.setState({ notice: { ...sessions, onRead } }));
  useOpenSessionsStore.setState({ notice: null });
}
