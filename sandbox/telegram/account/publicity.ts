import type { WorldIndex } from '../world-index';
import type { Groups } from './groups';
import { isCalled } from './name-search';

/** Finds people, bots, groups and channels by their public names. */
export class Publicity {
  constructor(
    private readonly index: WorldIndex,
    private readonly groups: Groups,
  ) {}

  /** The chat with that name; a person's has the person's id. */
  find(username: string): number | undefined {
    const wanted = username.toLowerCase();
    for (const group of this.groups.all()) {
      if (group.switches.usernames?.active_usernames.some((name) => name.toLowerCase() === wanted))
        return group.chatId;
    }
    return this.index.userIdByName(wanted);
  }

  /** Up to `limit` chats whose name or title begins with the text. */
  search(text: string, limit: number): number[] {
    const found: number[] = [];
    for (const { switches, title, chatId } of this.groups.all()) {
      const names = switches.usernames?.active_usernames ?? [];
      if (names.length > 0 && isCalled([title, ...names], text)) found.push(chatId);
    }
    for (const [username, id] of this.index.names()) {
      if (found.length >= limit) break;
      if (username.startsWith(text)) found.push(id);
    }
    return found.slice(0, limit);
  }
}
