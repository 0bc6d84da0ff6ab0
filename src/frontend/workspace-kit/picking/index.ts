/** Loads what the flows for picking people and chats offer. */
export { isGone, readChats, readMemberUsers } from './choices';
export { findWorkspacesOf, searchColleagues, usersOf } from './colleagues';
