import { describe, expect, it } from 'vitest';
import { generateWorld } from './generate';

describe('generateWorld', () => {
  it('tells the same story for the same seed, and another for another', () => {
    const options = { workspaceSizes: [40, 300] };
    expect(generateWorld({ ...options, seed: 7 })).toEqual(generateWorld({ ...options, seed: 7 }));
    expect(generateWorld({ ...options, seed: 8 }).people).not.toEqual(
      generateWorld({ ...options, seed: 7 }).people,
    );
  });

  it('has two workspaces of 40 and 5,000 members whose people, chats and subgroups all exist', () => {
    const world = generateWorld();
    expect(world.workspaces.map((workspace) => workspace.members.length)).toEqual([40, 5000]);
    const people = new Set(world.people.map((person) => person.id));
    const chats = new Map(world.chats.map((chat) => [chat.id, chat]));
    expect(people.size).toBe(world.people.length);
    expect(chats.size).toBe(world.chats.length);
    for (const chat of world.chats) {
      const members = new Set(chat.memberIds);
      expect([chat.creatorId, ...chat.adminIds].every((id) => members.has(id))).toBe(true);
      expect(chat.memberIds.every((id) => people.has(id))).toBe(true);
    }
    for (const workspace of world.workspaces) {
      const members = new Map(workspace.members.map((member) => [member.telegramUserId, member]));
      expect(members.size).toBe(workspace.members.length);
      expect(workspace.members.filter((member) => member.role === 'owner')).toHaveLength(1);
      expect(members.get(world.userId)?.invitation).toBe('accepted');
      expect(new Set(workspace.members.map((member) => member.invitation)).size).toBeGreaterThan(1);
      const subgroups = new Set(workspace.subgroups.map((subgroup) => subgroup.id));
      for (const subgroup of workspace.subgroups) {
        for (const { telegramUserId } of subgroup.members) {
          expect(members.get(telegramUserId)?.invitation).toBe('accepted');
        }
      }
      for (const managed of workspace.chats) {
        expect(chats.has(managed.telegramChatId)).toBe(true);
        expect(managed.subgroupId === null || subgroups.has(managed.subgroupId)).toBe(true);
      }
    }
  });
});
