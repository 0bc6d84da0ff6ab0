export interface BotCommand {
  command: string;
  description: string;
  /** In a group, the bot that the command belongs to. */
  bot_user_id?: number;
  bot_username?: string;
}

/** The commands that match a text consisting only of the start of a command. */
export function matchBotCommands(commands: readonly BotCommand[], text: string) {
  const prefix = /^\/(\w*)$/.exec(text)?.[1]?.toLowerCase();
  const matching = commands.filter(({ command }) => command.toLowerCase().startsWith(prefix ?? ''));
  const named = matching.filter((it) => it.bot_username && it.command.toLowerCase() === prefix);
  return {
    isTyped: prefix !== undefined,
    matching,
    /** The command, if exactly one bot in the group has it, so that the bot's name can be added. */
    exact: named.length === 1 ? named[0] : undefined,
  };
}
