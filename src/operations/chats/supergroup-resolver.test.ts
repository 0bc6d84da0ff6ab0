/*
 * Tests the supergroup resolver against a fake Telegram, whose answers are functions keyed by
 * method name, and a clock that moves only by hand. The default answers describe basic group chat
 * -5, owned by the user, whose upgrade yields supergroup 7. Each test overrides just the answers
 * it is about.
 */
import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../shared/concurrency';
import { checked } from '../../telegram/requests';
import { createSupergroupResolver } from './supergroup-resolver';

type Answers = Record<string, (fields: Record<string, unknown>) => unknown>;

/**
 * Supergroup 7 becomes chat -1000000000007, so an expected chat id shows which supergroup was
 * reached.
 */
const supergroupChat = (id: unknown) => ({ id: -1e12 - Number(id), type: { _: 'chatTypeSupergroup' } });
const ownGroup = { is_active: true, status: { _: 'chatMemberStatusCreator' } };

function setUp(overrides: Answers) {
  const clock = new ManualClock();
  const answers: Answers = {
    getChat: () => ({ id: -5, type: { _: 'chatTypeBasicGroup', basic_group_id: 5 } }),
    getBasicGroup: () => ownGroup,
    upgradeBasicGroupChatToSupergroupChat: () => supergroupChat(7),
    createSupergroupChat: ({ supergroup_id }) => supergroupChat(supergroup_id),
    createBasicGroupChat: ({ basic_group_id }) => ({ id: -Number(basic_group_id) }),
    ...overrides,
  };
  const runtime = {
    invokeWithRecovery: checked(async (method, fields) => answers[method]?.(fields ?? {})),
    entities: { primeChat: vi.fn(), primeBasicGroup: vi.fn() },
  };
  return {
    clock,
    resolver: createSupergroupResolver(runtime, {
      clock,
      taskDrain: { getSignal: () => new AbortController().signal },
    }),
  };
}

it('upgrades a group once for all who ask at the same time', async () => {
  const upgrade = vi.fn(() => supergroupChat(7));
  const { resolver } = setUp({ upgradeBasicGroupChatToSupergroupChat: upgrade });
  const upgraded = { canonicalChatId: '-1000000000007', upgraded: true };
  // The number and the string must count as the same chat, or the group would be upgraded twice.
  expect(await Promise.all([resolver.resolve(-5), resolver.resolve('-5')])).toMatchObject([
    upgraded,
    upgraded,
  ]);
  expect(upgrade).toHaveBeenCalledOnce();
});

it.each([
  [
    'keeps the group of somebody else',
    [{ ...ownGroup, status: { _: 'chatMemberStatusMember' } }],
    { chatType: 'basic' },
  ],
  [
    'keeps a group that Telegram will not upgrade',
    [ownGroup, ownGroup],
    { chatType: 'basic', canonicalChatId: '-5' },
  ],
  [
    'follows an upgrade made elsewhere at the same moment',
    [ownGroup, { is_active: false, upgraded_to_supergroup_id: 9 }],
    { canonicalChatId: '-1000000000009', upgraded: false, followedExistingUpgrade: true },
  ],
  [
    'fails for a group that ended without a successor',
    [{ is_active: false }],
    { code: 'upgrade_alias_missing' },
  ],
])('%s', async (_name, readings, expected) => {
  // Each reading of the group takes the next entry of the case, so the second entry is what the
  // resolver sees when it reads the group again. The upgrade is refused in all cases.
  const { resolver } = setUp({
    getBasicGroup: () => readings.shift(),
    upgradeBasicGroupChatToSupergroupChat: () => Promise.reject(new Error('Refused')),
  });
  // Turns a rejection into a value, so that one assertion covers both resolutions and error codes.
  expect(await resolver.resolve(-5).catch((error) => error)).toMatchObject(expected);
});

it('asks supergroups where they came from: paced, each once, and only while that can find something', async () => {
  const probes: number[][] = [];
  const { clock, resolver } = setUp({
    getSupergroupFullInfo({ supergroup_id }) {
      probes.push([Number(supergroup_id), clock.now()]);
      // The first probe fails, which must neither end the search nor cause a second request for
      // that supergroup.
      if (supergroup_id === 1) throw new Error('Refused');
      return { upgraded_from_basic_group_id: supergroup_id === 2 ? 5 : 0 };
    },
  });
  const candidates = Array.from({ length: 10 }, (_, index) => ({
    chatId: '',
    supergroupId: String(index + 1),
    upgradedFromBasicGroupId: null,
  }));
  async function find(chatIds: string[]) {
    // Not awaited yet: the paced probes wait on the manual clock and would never start unless it
    // is advanced first.
    const found = resolver.reverseResolve(chatIds, candidates);
    await clock.advance(10_000);
    return [...(await found)].map(([chatId, { canonicalChatId }]) => [chatId, canonicalChatId]);
  }

  // This id is below the range of basic groups, so nothing is asked, though the clock still moves
  // on to 10,000.
  expect([await find(['-1000000000099']), probes]).toEqual([[], []]);
  expect(await find(['-5'])).toEqual([['-5', '-1000000000002']]);
  // The first probe starts at once, the second 250 ms later.
  expect(probes.slice(0, 2)).toEqual([
    [1, 10_000],
    [2, 10_250],
  ]);
  // Supergroup 2 answers the search, so later candidates are skipped. Probes already waiting for
  // their turn may still run, hence no exact number.
  expect(probes.length).toBeLessThan(10);
  // The result for -5 is remembered, while the missing -6 keeps the search going through the
  // candidates not yet asked.
  expect(await find(['-5', '-6'])).toEqual([['-5', '-1000000000002']]);
  expect(probes.map(([id]) => id)).toEqual(candidates.map(({ supergroupId }) => Number(supergroupId)));
});
