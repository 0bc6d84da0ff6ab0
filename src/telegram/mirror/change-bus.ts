import { type Clock, CoalescingTimer, systemClock } from '../../shared/concurrency';
import type { TdChangeSet } from '../../shared/events';
import { logFailure } from '../../shared/log-record';

/** From the first mark to the announcement, in milliseconds; later marks do not move it. */
const ANNOUNCEMENT_DELAY_MS = 100;

type Id = string | number;
type ListField = {
  [K in keyof TdChangeSet]: TdChangeSet[K] extends string[] ? K : never;
}[keyof TdChangeSet] &
  string;
type FlagField = Exclude<keyof TdChangeSet, ListField>;

/** Gathers what writers of the mirror have changed and announces it all together. */
export interface TdChangeBus {
  markPeopleChanged(): void;
  markChatChanged(chatId: Id): void;
  markListChanged(listKey: string): void;
  markFoldersChanged(): void;
  markUserChanged(userId: Id): void;
  markSupergroupChanged(supergroupId: Id): void;
  markSupergroupFullInfoChanged(supergroupId: Id): void;
  markBasicGroupChanged(basicGroupId: Id): void;
  markBasicGroupFullInfoChanged(basicGroupId: Id): void;
  /** Names the chat whose topics changed. */
  markForumTopicsChanged(chatId: Id): void;
  markUnreadCountsChanged(): void;
  /** Announces at once what is pending; when that fails, it stays pending and the error is thrown. */
  flushNow(): void;
  /** Cancels the timer and announces what is pending; a later mark starts a new one. */
  stop(): void;
}

const listFields = [
  'chatsChanged',
  'listsChanged',
  'usersChanged',
  'supergroupsChanged',
  'supergroupFullInfoChanged',
  'basicGroupsChanged',
  'basicGroupFullInfoChanged',
  'forumTopicsChanged',
] as const satisfies readonly ListField[];

/** What has been marked since the last announcement; sets keep the order of the first marks. */
interface Pending {
  ids: Record<ListField, Set<string>>;
  flags: Set<FlagField>;
}

const nothingPending = (): Pending => ({
  ids: Object.fromEntries(listFields.map((field) => [field, new Set()])) as Pending['ids'],
  flags: new Set(),
});

/** `announce` receives one set for all marks of 100 ms, each id once, in the order of their first marks. */
export function createTdChangeBus(
  announce: (changes: TdChangeSet) => void,
  clock: Clock = systemClock,
): TdChangeBus {
  let pending = nothingPending();

  const timer = new CoalescingTimer(clock, ANNOUNCEMENT_DELAY_MS, () => {
    try {
      flushNow();
    } catch (error) {
      // The timer has no caller to fail. The marks are kept, and the next announcement carries them.
      console.error('[td:changed] announcement failed', error);
      logFailure('telegram.announcement_failed', error);
    }
  });

  const markId = (field: ListField) => (id: Id) => {
    pending.ids[field].add(String(id));
    timer.schedule();
  };
  const markFlag = (field: FlagField) => () => {
    pending.flags.add(field);
    timer.schedule();
  };

  function flushNow(): void {
    const { ids, flags } = pending;
    if (flags.size === 0 && listFields.every((field) => ids[field].size === 0)) return;
    pending = nothingPending(); // a listener may mark again while it is called
    try {
      announce({
        chatsChanged: [...ids.chatsChanged],
        listsChanged: [...ids.listsChanged],
        foldersChanged: flags.has('foldersChanged'),
        peopleChanged: flags.has('peopleChanged'),
        unreadCountsChanged: flags.has('unreadCountsChanged'),
        usersChanged: [...ids.usersChanged],
        supergroupsChanged: [...ids.supergroupsChanged],
        supergroupFullInfoChanged: [...ids.supergroupFullInfoChanged],
        basicGroupsChanged: [...ids.basicGroupsChanged],
        basicGroupFullInfoChanged: [...ids.basicGroupFullInfoChanged],
        forumTopicsChanged: [...ids.forumTopicsChanged],
      });
    } catch (error) {
      for (const field of listFields) for (const id of pending.ids[field]) ids[field].add(id);
      for (const flag of pending.flags) flags.add(flag);
      pending = { ids, flags };
      throw error;
    }
  }

  return {
    markPeopleChanged: markFlag('peopleChanged'),
    markChatChanged: markId('chatsChanged'),
    markListChanged: markId('listsChanged'),
    markFoldersChanged: markFlag('foldersChanged'),
    markUserChanged: markId('usersChanged'),
    markSupergroupChanged: markId('supergroupsChanged'),
    markSupergroupFullInfoChanged: markId('supergroupFullInfoChanged'),
    markBasicGroupChanged: markId('basicGroupsChanged'),
    markBasicGroupFullInfoChanged: markId('basicGroupFullInfoChanged'),
    markForumTopicsChanged: markId('forumTopicsChanged'),
    markUnreadCountsChanged: markFlag('unreadCountsChanged'),
    flushNow,
    stop() {
      timer.cancel();
      flushNow();
    },
  };
}
