/*
 * Checks the page's bridge against a fake message end that records what is sent and lets a test
 * play the main process by emitting events. The tests follow a call from the page's arguments to
 * the exact channel and payload, and an event from the channel back to the callbacks. They also
 * pin what is easily lost in a change: when listeners are removed, how null and absent arguments
 * differ, and what becomes of failures. A test builds its own fake end, except for the table of
 * sent payloads, whose rows share one bridge and empty its list of calls before use.
 */
import { describe, expect, it, vi } from 'vitest';
import type { ShellPageEnd } from '../../platform/page-end';
import { type BridgeGlobals, createBridgeApi, exposeBridge, subscribeChannel } from './bridge';
import { channelKinds } from './channel-kinds';
import { directChannels, ipcChannels } from './channels';
import { classifyTokenRefreshError } from './token-refresh';

type Listener = (event: unknown, payload: unknown) => void;

/** The page's end of the channels, recording what is sent. */
function fakeEnd() {
  // Listeners are kept in sets, so the count is of distinct functions: adding the same one twice
  // still gives 1.
  const listeners = new Map<string, Set<Listener>>();
  const calls: unknown[][] = [];
  const end = {
    // The fixed answer lets a test tell a result that was passed on from the main process from a
    // null that the bridge made itself.
    invoke: async (...args: unknown[]): Promise<unknown> => {
      calls.push(args);
      return 'answer';
    },
    // Writes to the same list as invoke, so a test sees one order of sending whichever way a
    // message went.
    send: (...args: unknown[]) => {
      calls.push(args);
    },
    on: (channel: string, listener: Listener) => {
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
    },
    removeListener: (channel: string, listener: Listener) => {
      listeners.get(channel)?.delete(listener);
    },
    pathForFile: async () => '/home/me/photo.png',
    // Read as kilobytes by the heartbeat: 2600 / 1024 is about 2.54, which rounds to the 3
    // expected further down.
    privateMemoryKb: async () => 2600,
  } satisfies ShellPageEnd;
  return {
    end,
    calls,
    listenerCount: (channel: string) => listeners.get(channel)?.size ?? 0,
    emit: (channel: string, payload: unknown) => {
      // Goes over a copy, because a listener may be added or removed while an event is delivered,
      // and a set visits entries that are added during its loop.
      for (const listener of [...(listeners.get(channel) ?? [])]) listener({}, payload);
    },
  };
}

describe('event subscriptions', () => {
  it('installs one listener for a channel and removes it with the last callback', () => {
    const { end, emit, listenerCount } = fakeEnd();
    const heard: string[] = [];
    const first = () => heard.push('first');
    const endFirst = subscribeChannel(end, 'td:changed', first);
    // The same function subscribed a second time is still called once for an event, yet each
    // subscription hands out its own end function.
    const endFirstAgain = subscribeChannel(end, 'td:changed', first);
    const endSecond = subscribeChannel(end, 'td:changed', () => heard.push('second'));
    expect(listenerCount('td:changed')).toBe(1);

    emit('td:changed', {});
    expect(heard).toEqual(['first', 'second']);

    endFirst();
    endFirstAgain();
    emit('td:changed', {});
    expect(heard).toEqual(['first', 'second', 'second']);

    endSecond();
    // Ending a subscription twice must do nothing the second time.
    endSecond();
    expect(listenerCount('td:changed')).toBe(0);
    subscribeChannel(end, 'td:changed', first);
    // The channel now has a new subscription, and an end function left over from an earlier one
    // must not take its listener away.
    endSecond();
    expect(listenerCount('td:changed')).toBe(1);
  });

  it('delivers to the callbacks present when the event came, whatever one of them does', () => {
    const { end, emit } = fakeEnd();
    const rethrown: Array<() => void> = [];
    // A callback's error is expected to be rethrown in a microtask. Collecting the tasks keeps
    // that error from surfacing as an uncaught one and lets the test look at it.
    vi.stubGlobal('queueMicrotask', (task: () => void) => rethrown.push(task));
    const heard: string[] = [];
    subscribeChannel(end, 'sync:state', () => {
      // Added while the event is being delivered, so it has to wait for the next one.
      subscribeChannel(end, 'sync:state', () => heard.push('late'));
      // Ends the other subscription in mid-delivery. That callback was present when the event
      // came, so it must still hear it. The constant is assigned below, but before this callback
      // first runs.
      endLast();
      throw new Error('broken screen');
    });
    const endLast = subscribeChannel(end, 'sync:state', () => heard.push('last'));

    emit('sync:state', {});
    // Restored before the checks, so that a failed expectation cannot leave the stub behind for
    // other tests.
    vi.unstubAllGlobals();
    expect(heard).toEqual(['last']);
    expect(rethrown).toHaveLength(1);
    expect(rethrown[0]).toThrow('broken screen');
  });
});

describe('the interface', () => {
  it('reaches every channel but those that only the main process or nobody uses', async () => {
    const { end, calls } = fakeEnd();
    const subscribed: string[] = [];
    // Notes the channel name instead of keeping the listener. No event is emitted in this test, so
    // the empty object that callAll passes where a callback belongs is never called.
    end.on = (channel) => void subscribed.push(channel);
    // A path that is not empty is needed here: with the default look-up, allowDroppedFile would
    // answer null without reaching its channel.
    const bridge = createBridgeApi(end, async () => '/a');
    const callAll = async (group: object): Promise<void> => {
      for (const member of Object.values(group)) {
        // One pair of arguments suits the whole interface: the object passes for a payload, and
        // the function for a second argument such as the progress callback of getPage.
        if (typeof member === 'function') await member({}, () => {});
        else await callAll(member);
      }
    };
    await callAll(bridge);

    const reached = new Set([...calls.map(([channel]) => channel), ...subscribed]);
    // Flattens the nested channel tables into a plain list of their names.
    const names = (table: object): string[] =>
      Object.values(table).flatMap((value) => (typeof value === 'string' ? value : names(value)));
    const unreached = names([ipcChannels, directChannels]).filter((name) => !reached.has(name));
    // The list is exact in both directions: a new channel without a method fails the test, and so
    // does a listed one that the bridge begins to use.
    expect(unreached.sort()).toEqual([
      'auth:idTokenResult', // sent when a token was asked for
      'auth:tokenProviderUnavailable',
      'db:org:memberships:listCursor',
      'db:org:memberships:searchCursor',
      'export:chatHistory',
    ]);
    for (const name of subscribed) {
      if (name !== 'account:deletionEligibility') expect(channelKinds).toHaveProperty([name], 'event');
    }
  });

  const { end, calls } = fakeEnd();
  const bridge = createBridgeApi(end);
  const bytes = new Uint8Array([1]);
  // Each row holds a title, a call and the complete arguments expected on the channel. An absent
  // payload must leave no second argument at all, since an array with a trailing undefined has
  // another length. Null is not treated alike everywhere: showCaptionAboveMedia is sent as false,
  // while an explicit null for fromMessageId stays null.
  it.each<[string, () => unknown, unknown[]]>([
    ['one payload', () => bridge.chats.projection.getUser({ userId: '5' }), ['td:getUser', { userId: '5' }]],
    ['an absent payload', () => bridge.files.openFile(), ['dialog:openFile']],
    [
      'a click event handed to a method without a payload',
      () => (bridge.settings.getGeneral as (event: unknown) => unknown)({ type: 'click' }),
      ['settings:getGeneral'],
    ],
    [
      'two arguments',
      () => bridge.files.savePastedFile(bytes, 'a.png'),
      ['save-pasted-file', bytes, 'a.png'],
    ],
    [
      'a subscription id',
      () => bridge.workspace.unwatch('s1'),
      ['workspace:unwatch', { subscriptionId: 's1' }],
    ],
    ['the active workspace', () => bridge.sync.setActiveOrg('o1'), ['sync:setActiveOrg', { orgId: 'o1' }]],
    [
      'an absent subgroup',
      () => bridge.db.groupChats.list('o1'),
      ['db:org:groupChats:list', { orgId: 'o1', subgroupId: null }],
    ],
    [
      'a members page of the whole workspace',
      () => bridge.db.memberships.listCursor('o1', undefined, 50),
      [
        'db:org:memberships:listEntityCursor',
        {
          orgId: 'o1',
          entityType: 'organization',
          entityId: 'o1',
          currentUserId: null,
          limit: 50,
          cursor: null,
          filter: null,
          collapseUndiscovered: false,
        },
      ],
    ],
    [
      'an entity by its id',
      () => bridge.chats.lookup.getSupergroupFullInfo({ supergroupId: 7 }),
      ['entity:read', { kind: 'supergroupFullInfo', id: 7 }],
    ],
    [
      'a topic without a colour',
      () => bridge.chats.actions.createForumTopic({ chatId: 1, name: 'News' }),
      [
        'tdlib-invoke',
        {
          method: 'createForumTopic',
          params: {
            chat_id: 1,
            name: 'News',
            icon: { _: 'forumTopicIcon', color: 7322096, custom_emoji_id: 0 },
          },
        },
      ],
    ],
    [
      'a caption whose place is null',
      () =>
        bridge.chats.actions.editMessageCaption({
          chatId: 1,
          messageId: 2,
          caption: null,
          showCaptionAboveMedia: null,
        }),
      [
        'tdlib-invoke',
        {
          method: 'editMessageCaption',
          params: {
            chat_id: 1,
            message_id: 2,
            caption: null,
            show_caption_above_media: false,
            reply_markup: null,
          },
        },
      ],
    ],
    [
      'a search with an explicit null',
      () => bridge.chats.history.searchChatMessages({ chatId: 1, query: 'x', fromMessageId: null }),
      [
        'tdlib-invoke',
        {
          method: 'searchChatMessages',
          params: {
            chat_id: 1,
            query: 'x',
            sender_id: null,
            from_message_id: null,
            offset: 0,
            limit: 50,
            filter: null,
            message_thread_id: 0,
            saved_messages_topic_id: 0,
          },
        },
      ],
    ],
  ])('sends %s', (_what, call, sent) => {
    // Emptied in place, because the fake end goes on writing to this same array.
    calls.length = 0;
    // Not awaited, so the request has to go out before the call returns.
    call();
    expect(calls).toEqual([sent]);
  });

  it('is published under its global names, which the page cannot replace', async () => {
    const page = {} as BridgeGlobals;
    exposeBridge(fakeEnd().end, page);
    // Object.keys lists enumerable properties in the order of their definition, so this checks
    // both.
    expect(Object.keys(page)).toEqual(['zulvo', 'api', 'tdApi', 'db', 'sync', 'org', 'observability']);
    expect(page.org).toBe(page.zulvo.orgs);
    // Object.assign throws when it meets a property that is not writable.
    expect(() => Object.assign(page, { zulvo: {} })).toThrow(TypeError);
    expect(await page.api.getPathForFile({} as File)).toBe('/home/me/photo.png');
  });

  it('passes on only its own progress pages, and stops listening when the request fails', async () => {
    const { end, calls, emit, listenerCount } = fakeEnd();
    const { getPage } = createBridgeApi(end).chats.history;
    const pages: unknown[] = [];
    // Emits while the request is still pending, first for another reader's id and then for this
    // one, and fails afterwards. The function is replaced after the bridge was built, so the
    // bridge must look it up at the time of the call.
    end.invoke = async (...args) => {
      calls.push(args);
      const { progressId } = args[1] as { progressId: string };
      emit('entity:historyProgress', { progressId: 'another', page: 'theirs' });
      emit('entity:historyProgress', { progressId, page: 'ours' });
      throw new Error('ACCOUNT_CHANGED');
    };
    await expect(getPage({ chatId: 1 }, (page) => pages.push(page))).rejects.toThrow('ACCOUNT_CHANGED');
    expect(pages).toEqual(['ours']);
    expect(calls[0]?.[1]).toMatchObject({ chatId: 1 });
    expect(listenerCount('entity:historyProgress')).toBe(0);
  });

  it('answers null for a dropped file without a path, and asks for the others', async () => {
    const { end, calls } = fakeEnd();
    const drop = (path: () => Promise<string>) =>
      createBridgeApi(end, path).files.allowDroppedFile({} as File);
    expect(await drop(async () => '')).toBeNull();
    expect(
      await drop(() => {
        // Thrown at once rather than as a rejected promise; both have to end in null.
        throw new Error('not a file');
      }),
    ).toBeNull();
    // Neither of the two attempts above may have sent anything.
    expect(calls).toEqual([]);
    expect(await drop(async () => '/a')).toBe('answer');
    expect(calls).toEqual([['files:allowDroppedFile', '/a']]);
  });

  it('adds the memory of the page to its heartbeat when it is known', async () => {
    const { end, calls } = fakeEnd();
    const { heartbeat } = createBridgeApi(end).observability;
    // The caller's figure of 9 gives way to the measured 3.
    await heartbeat({ online: true, rendererPrivateMb: 9 });
    end.privateMemoryKb = () => Promise.reject(new Error('gone'));
    await heartbeat({ online: true });
    expect(calls.map(([, payload]) => payload)).toEqual([
      { online: true, rendererPrivateMb: 3 },
      { online: true },
    ]);
  });
});

describe('the token provider', () => {
  it('answers every request once, failures included, until it is disposed', async () => {
    const { end, calls, emit, listenerCount } = fakeEnd();
    const answers = [
      () => 'token',
      () => undefined,
      () => {
        // The name decides the error code, while the message is handed on as the error text.
        throw Object.assign(new Error('Session is over'), { name: 'NotAuthorizedException' });
      },
    ];
    const asked: boolean[] = [];
    const dispose = createBridgeApi(end).auth.registerTokenProvider(async ({ forceRefresh }) => {
      asked.push(forceRefresh);
      // The request was noted just before, so the first one takes answer 0, the second answer 1
      // and the third answer 2, which throws.
      return answers[asked.length - 1]?.();
    });
    emit('auth:requestIdToken', { reqId: 'a', forceRefresh: true });
    // Only a true boolean asks for a forced refresh; the text 'yes' is read as false.
    emit('auth:requestIdToken', { reqId: 'b', forceRefresh: 'yes' });
    emit('auth:requestIdToken', undefined);
    // Answers are sent asynchronously: one message announces the provider and three more answer
    // the requests.
    await vi.waitFor(() => expect(calls).toHaveLength(4));
    expect(asked).toEqual([true, false, false]);
    expect(calls).toEqual([
      ['auth:tokenProviderReady'],
      ['auth:idTokenResult', { reqId: 'a', token: 'token' }],
      ['auth:idTokenResult', { reqId: 'b', token: null }],
      [
        'auth:idTokenResult',
        {
          reqId: undefined,
          token: null,
          errorCode: 'TOKEN_REFRESH_UNAUTHORIZED',
          error: 'Session is over',
        },
      ],
    ]);
    dispose();
    expect(calls.at(-1)).toEqual(['auth:tokenProviderUnavailable']);
    expect(listenerCount('auth:requestIdToken')).toBe(0);
  });

  // Name, code and message each can settle the class, on plain objects as well as on errors. What
  // matches nothing, undefined included, becomes TOKEN_REFRESH_FAILED.
  it.each([
    [{ name: 'NotAuthorizedException' }, 'TOKEN_REFRESH_UNAUTHORIZED'],
    [new Error('Network request timed out'), 'TOKEN_REFRESH_TIMEOUT'],
    [{ code: 'ECONNRESET' }, 'TOKEN_REFRESH_NETWORK'],
    [new Error('Failed to fetch'), 'TOKEN_REFRESH_NETWORK'],
    [new Error('odd'), 'TOKEN_REFRESH_FAILED'],
    ['unauthorized', 'TOKEN_REFRESH_FAILED'], // a bare text has neither name, code nor message
    [undefined, 'TOKEN_REFRESH_FAILED'],
  ])('reads %j as %s', (failure, code) => {
    expect(classifyTokenRefreshError(failure)).toBe(code);
  });
});
