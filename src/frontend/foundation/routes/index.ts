/** The page's addresses, and going to them from anywhere. Only the shell maps them to screens. */
export { closeChat, navigate, openChat, openNotifiedChat } from './navigate';
export { PageRouter } from './PageRouter';
export { CLEAR_CHAT, paths, settingsPath } from './paths';
