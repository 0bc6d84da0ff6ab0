/** The buttons and commands of bots, and the questions that they raise. */
export { BotPromptDialogs } from './BotPromptDialogs';
export {
  type ReplyMarkupController,
  type ReplyMarkupInput,
  useReplyMarkupController,
} from './useReplyMarkupController';
