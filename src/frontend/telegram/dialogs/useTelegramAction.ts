import { type AsyncAction, type AsyncActionOptions, useAsyncAction } from '../../foundation/kit';
import { refusalSentence } from '../data';

/** A request to Telegram that a dialog or button starts; tells a refusal in Telegram's or the program's words. */
export const useTelegramAction = <Args extends unknown[], Result>(
  action: (...args: Args) => Result | Promise<Result>,
  options: AsyncActionOptions<Result>,
): AsyncAction<Args> => useAsyncAction(action, { describeError: refusalSentence, ...options });
