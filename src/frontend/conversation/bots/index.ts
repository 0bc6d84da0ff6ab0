/** The buttons and commands of bots, and the dialogs that they open. */
export { BotPromptDialogs } from './BotPromptDialogs';
export {
  type ReplyMarkupController,
  type ReplyMarkupInput,
  useReplyMarkupController,
} from './useReplyMarkupController';
