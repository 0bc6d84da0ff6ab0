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
  const isWhole = ({ command }: BotCommand) => command.toLowerCase() === prefix;
  const whole = matching.filter(isWhole);
  const named = whole.filter(({ bot_username }) => bot_username);
  return {
    isTyped: prefix !== undefined,
    /** Commands that were typed whole come first. */
    matching: [...whole, ...matching.filter((command) => !isWhole(command))],
    isWhole: whole.length > 0,
    /** The command, if exactly one bot in the group has it, so that the bot's name can be added. */
    exact: named.length === 1 ? named[0] : undefined,
  };
}
