/** From what the user has written to Telegram's requests. */
export { ComposerSender, type SendContext } from './composerSender';
export { useSlowMode } from './useSlowMode';
