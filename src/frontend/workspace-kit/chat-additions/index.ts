/** Adding people to a Telegram chat, whether it is new or not. */
export { useChatAdditions } from './useChatAdditions';
