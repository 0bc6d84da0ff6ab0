export interface BotCommand {
  command: string;
  description: string;
  /** In a group, whose command it is. */
  bot_user_id?: number;
  bot_username?: string;
}

/** What a text that is nothing but the beginning of a command may stand for. */
export function matchBotCommands(commands: readonly BotCommand[], text: string) {
  const prefix = /^\/(\w*)$/.exec(text)?.[1]?.toLowerCase();
  const matching = commands.filter(({ command }) => command.toLowerCase().startsWith(prefix ?? ''));
  const named = matching.filter(
    ({ command, bot_username }) => bot_username && command.toLowerCase() === prefix,
  );
  return {
    isTyped: prefix !== undefined,
    matching,
    /** The one bot of a group that has exactly this command, so that it can be addressed by name. */
    exact: named.length === 1 ? named[0] : undefined,
  };
}
