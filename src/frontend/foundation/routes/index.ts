/** The page's routes, and navigation from anywhere. Only the shell maps routes to screens. */
export { closeChat, navigate, openChat, openNotifiedChat } from './navigate';
export { PageRouter } from './PageRouter';
export { CLEAR_CHAT, paths, settingsPath } from './paths';
export {
  always,
  isTypingNowhere,
  takeTypedAhead,
  type UserStays,
  whileUserStays,
  whileUserWaits,
} from './whileUserStays';
