/** The page's routes, and navigation from anywhere. Only the shell maps routes to screens. */
export { closeChat, navigate, openChat, openNotifiedChat } from './navigate';
export { PageRouter } from './PageRouter';
export { CLEAR_CHAT, paths, settingsPath } from './paths';
export { isTypingNowhere, takeTypedAhead } from './typedAhead';
export {
  always,
  type UserStays,
  whileChatOpens,
  whileUserStays,
  whileUserWaits,
} from './whileUserStays';
