/** The page's addresses, and going to them from anywhere. Only the shell maps them to screens. */
export { closeChat, type NavigateOptions, navigate, openChat, openNotifiedChat } from './navigate';
export { CLEAR_CHAT, paths, settingsPath } from './paths';
