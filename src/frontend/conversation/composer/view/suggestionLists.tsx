/*
 * Draws the list of members to mention and the list of bot commands, and builds the text inserted
 * for a member. Neither list keeps state: the caller says which row is marked, and a choice is
 * reported as an index for members and as the command itself for commands.
 */
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../../foundation/avatars';
import { fullName, usernameOf } from '../../../foundation/format';
import { botCommandText } from '../../../telegram/content';
import type { BotCommand } from './botCommands';
import styles from './popups.module.css';
import type { Completion } from './useCompletions';

const AVATAR_PX = 32;

/** The text that is inserted for a mentioned member. */
export function mentionText(user: Td.user): string {
  const username = usernameOf(user);
  // The trailing space separates the mention from what is typed next.
  return username ? `@${username} ` : `${user.first_name} `;
}

export function MentionList({
  mentions,
  onPick,
}: {
  /**
   * The mouse and the keyboard share its activeIndex, so moving the pointer over a row also
   * changes which one Enter picks.
   */
  mentions: Completion<Td.user>;
  onPick(index: number): void;
}) {
  return (
    <div role="listbox" aria-label="Members" className={styles.list}>
      {mentions.items.map((user, index) => (
        <button
          key={user.id}
          type="button"
          role="option"
          aria-selected={index === mentions.activeIndex}
          className={styles.option}
          onMouseMove={() => mentions.setActiveIndex(index)}
          onClick={() => onPick(index)}
        >
          <AvatarTelegram user={user} size={AVATAR_PX} />
          <span className={styles.title}>{fullName(user)}</span>
          <span className={styles.detail}>@{usernameOf(user) || user.first_name}</span>
        </button>
      ))}
    </div>
  );
}

/**
 * The row's key includes the bot's id because two bots in a group may share a command, as in
 * "5:start" and "7:start". Without activeIndex no row is marked, as in the list that the Menu
 * button opens.
 */
export function BotCommandList({
  commands,
  activeIndex,
  onSelect,
}: {
  commands: readonly BotCommand[];
  /** The one that Enter chooses, if any. */
  activeIndex?: number;
  onSelect(command: BotCommand): void;
}) {
  // Draws no empty box when the typed start matches no command.
  if (commands.length === 0) return null;
  return (
    <div role="listbox" aria-label="Bot commands" className={styles.list}>
      {commands.map((command, index) => (
        <button
          key={`${command.bot_user_id}:${command.command}`}
          type="button"
          role="option"
          aria-selected={index === activeIndex}
          className={styles.option}
          onClick={() => onSelect(command)}
        >
          <span className={styles.title}>{botCommandText(command)}</span>
          <span className={styles.detail}>{command.description}</span>
        </button>
      ))}
    </div>
  );
}
