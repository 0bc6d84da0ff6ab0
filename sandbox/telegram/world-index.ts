/*
 * Builds lookup tables from a world once, in the constructor, and then answers from them by
 * numeric id, phone number or username. Keys go through the same normalising when stored and when
 * looked up, so the caller's punctuation or letter case doesn't matter. Unknown keys give
 * undefined.
 */
import type { Bot, Person, TelegramGroup, World } from '../world/types';

/** Finds the world's people, bots and groups by their Telegram ids. */
export class WorldIndex {
  readonly people: Map<number, Person>;
  readonly bots: Map<number, Bot>;
  readonly groups: Map<number, TelegramGroup>;
  private readonly phoneNumbers = new Map<string, number>();
  private readonly usernames = new Map<string, number>();

  constructor(readonly world: World) {
    this.people = new Map(world.people.map((person) => [Number(person.id), person]));
    this.bots = new Map(world.telegram.bots.map((bot) => [Number(bot.id), bot]));
    this.groups = new Map(world.chats.map((chat) => [Number(chat.id), chat]));
    for (const [id, person] of this.people) {
      this.phoneNumbers.set(digitsOf(person.phoneNumber), id);
      if (person.username) this.usernames.set(person.username.toLowerCase(), id);
    }
    // Bots are entered after people, so a bot whose name equals a person's takes over that name.
    for (const [id, bot] of this.bots) this.usernames.set(bot.username.toLowerCase(), id);
  }

  userIdByPhone(phoneNumber: string): number | undefined {
    return this.phoneNumbers.get(digitsOf(phoneNumber));
  }

  /** Every person's and bot's public name, in lower case. */
  names(): Iterable<[username: string, userId: number]> {
    return this.usernames;
  }

  userIdByName(username: string): number | undefined {
    return this.usernames.get(username.toLowerCase());
  }
}

/**
 * "+49 (30) 12" becomes "493012"; a number without its country code therefore doesn't match one
 * that has it.
 */
export const digitsOf = (phoneNumber: string) => phoneNumber.replace(/\D/g, '');
