/*
 * Checks that a generated world is repeatable, keeps to its limits and contains no dangling ids.
 * Each case generates its own worlds, so their order doesn't matter. The last one first collects
 * the ids of people and chats, then looks up what groups, workspaces and subgroups refer to.
 */
import { describe, expect, it } from 'vitest';
import { generateWorld } from './generate';

describe('generateWorld', () => {
  it('tells the same story for the same seed, and another for another', () => {
    // The time is fixed because it defaults to the current one, and two calls a millisecond apart
    // would differ in their dates.
    const options = { workspaceSizes: [40, 300], nowMs: Date.UTC(2026, 2, 2) };
    expect(generateWorld({ ...options, seed: 7 })).toEqual(generateWorld({ ...options, seed: 7 }));
    expect(generateWorld({ ...options, seed: 8 }).people).not.toEqual(
      generateWorld({ ...options, seed: 7 }).people,
    );
  });

  it('keeps to Telegram’s limits, and gives no two groups a title nor two people a number', () => {
    // Private chats take 1200 of the 2000, and groups are added until they fill the other 800, so
    // that titles have many chances to collide.
    const { chats, people } = generateWorld({ chats: 2000 });
    expect(new Set(chats.map(({ title }) => title)).size).toBe(chats.length);
    expect(chats.filter(({ kind, memberIds }) => kind === 'basicGroup' && memberIds.length > 200)).toEqual(
      [],
    );
    expect(new Set(people.map(({ phoneNumber }) => phoneNumber)).size).toBe(people.length);
    // The first person gets +12015550100, and the hundred-and-first moves on to the next area code
    // with +12025550100.
    expect(people.filter(({ phoneNumber }) => !/^\+1[2-9]\d\d55501\d\d$/.test(phoneNumber))).toEqual([]);
  });

  it('has a workspace for every standing of the user, whose people, chats and subgroups all exist', () => {
    const world = generateWorld();
    expect(world.workspaces.map((workspace) => workspace.members.length)).toEqual([40, 5000, 24, 16]);
    // In the order of the workspaces, so a seat that is missing would show up below as "undefined
    // undefined".
    const seats = world.workspaces.map(({ members }) =>
      members.find((it) => it.telegramUserId === world.userId),
    );
    expect(seats.map((seat) => `${seat?.role} ${seat?.invitation}`)).toEqual([
      'owner accepted',
      'admin accepted',
      'member accepted',
      'member pending',
    ]);
    const people = new Set(world.people.map((person) => person.id));
    const chats = new Map(world.chats.map((chat) => [chat.id, chat]));
    // A set drops repeated ids, so equal sizes prove that there are none.
    expect(people.size).toBe(world.people.length);
    expect(chats.size).toBe(world.chats.length);
    for (const chat of world.chats) {
      const members = new Set(chat.memberIds);
      // Basic groups are cut to size after their members are drawn, so the creator must be added
      // after the cut to pass this.
      expect([chat.creatorId, ...chat.adminIds].every((id) => members.has(id))).toBe(true);
      expect(chat.memberIds.every((id) => people.has(id))).toBe(true);
    }
    for (const workspace of world.workspaces) {
      const members = new Map(workspace.members.map((member) => [member.telegramUserId, member]));
      expect(members.size).toBe(workspace.members.length);
      expect(workspace.members.filter((member) => member.role === 'owner')).toHaveLength(1);
      // Holds even for the 16 members of the smallest workspace, where the one at place 7 is
      // pending.
      expect(new Set(workspace.members.map((member) => member.invitation)).size).toBeGreaterThan(1);
      const subgroups = new Set(workspace.subgroups.map((subgroup) => subgroup.id));
      for (const subgroup of workspace.subgroups) {
        for (const { telegramUserId } of subgroup.members) {
          // An id from outside the workspace gives undefined, so this catches strangers as well as
          // people who haven't accepted.
          expect(members.get(telegramUserId)?.invitation).toBe('accepted');
        }
      }
      for (const managed of workspace.chats) {
        expect(chats.has(managed.telegramChatId)).toBe(true);
        // Null is allowed, as a managed chat may belong to no subgroup.
        expect(managed.subgroupId === null || subgroups.has(managed.subgroupId)).toBe(true);
      }
    }
  });
});
