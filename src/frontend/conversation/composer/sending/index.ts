/** Turns what the user has written into requests to Telegram. */
export { ComposerSender, type SendContext } from './composerSender';
export { useSlowMode } from './useSlowMode';
