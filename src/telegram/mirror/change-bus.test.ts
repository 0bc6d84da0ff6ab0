/*
 * Checks how marks are gathered and announced together, on a clock moved by hand so that the 100
 * ms delay can be tested to the millisecond. Each test starts with a new bus that collects its
 * announcements in `announced`. The last one builds another bus around a mock, which can fail or
 * mark again while it is called.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { ManualClock } from '../../shared/concurrency';
import type { TdChangeSet } from '../../shared/events';
import { createTdChangeBus, type TdChangeBus } from './change-bus';

const nothing: TdChangeSet = {
  chatsChanged: [],
  listsChanged: [],
  foldersChanged: false,
  peopleChanged: false,
  unreadCountsChanged: false,
  usersChanged: [],
  supergroupsChanged: [],
  supergroupFullInfoChanged: [],
  basicGroupsChanged: [],
  basicGroupFullInfoChanged: [],
  forumTopicsChanged: [],
};

let clock: ManualClock;
let announced: TdChangeSet[];
let bus: TdChangeBus;

beforeEach(() => {
  clock = new ManualClock();
  announced = [];
  bus = createTdChangeBus((changes) => announced.push(changes), clock);
});

describe('the change bus', () => {
  test('announces several changes of one chat within 100 ms once', async () => {
    bus.markChatChanged(7);
    await clock.advance(60);
    // Ids are kept as strings, so 7 and '7' are one entry. This mark at 60 ms does not move the
    // announcement: 60 + 39 is still too early, one more makes 100.
    bus.markChatChanged('7');
    bus.markListChanged('main');
    bus.markChatChanged(7);
    await clock.advance(39);
    expect(announced).toEqual([]);
    await clock.advance(1);
    expect(announced).toEqual([{ ...nothing, chatsChanged: ['7'], listsChanged: ['main'] }]);
  });

  test('is not held back by a steady stream of changes', async () => {
    for (let step = 0; step < 100; step++) {
      bus.markUserChanged(step);
      await clock.advance(10);
    }
    // 1,000 ms in windows of 100 ms, each with ten marks.
    expect(announced).toHaveLength(10);
    expect(announced.flatMap((changes) => changes.usersChanged)).toHaveLength(100);
  });

  test('announces at once when asked, and nothing when nothing has changed', async () => {
    bus.flushNow();
    bus.markPeopleChanged();
    bus.flushNow();
    // The flush has emptied the bus, so nothing is announced a second time when the delay ends.
    await clock.advance(100);
    expect(announced).toEqual([{ ...nothing, peopleChanged: true }]);
    bus.stop();
    expect(announced).toHaveLength(1);
    bus.markFoldersChanged();
    await clock.advance(100);
    expect(announced.at(-1)).toEqual({ ...nothing, foldersChanged: true });
  });

  test('keeps what could not be announced, and what changes during the announcement', async () => {
    const error = vi.spyOn(console, 'error');
    const announce = vi.fn((_changes: TdChangeSet) => {});
    bus = createTdChangeBus(announce, clock);
    // Chat 2 is marked during the failing call and joins the kept marks behind chat 1.
    announce.mockImplementationOnce(() => {
      bus.markChatChanged(2);
      throw new Error('refused');
    });
    bus.markChatChanged(1);
    expect(() => bus.flushNow()).toThrow('refused');
    await clock.advance(100);
    expect(announce.mock.lastCall?.[0].chatsChanged).toEqual(['1', '2']);

    announce.mockImplementationOnce(() => bus.markChatChanged(4));
    bus.markChatChanged(3);
    // 100 ms for chat 3 and another 100 for chat 4, whose mark fell into the next round.
    await clock.advance(200);
    expect(announce.mock.lastCall?.[0].chatsChanged).toEqual(['4']);
    // The failure went to the caller of `flushNow`; only one raised in the timer is logged.
    expect(error).not.toHaveBeenCalled();
    error.mockRestore();
  });
});
