/** A group as Telegram has it now: its records, administrators and members, for the panels that show and change it. */

export {
  type GroupMember,
  type GroupMembers,
  readKnownUsers,
  useAdministrators,
  useGroupMembers,
  userIdOfSender,
} from './members';
export { normalizePublicLink, PUBLIC_LINK_PREFIX, publicAddress } from './publicLink';
export { type FollowedGroup, type GroupRecords, useGroupRecords } from './useGroupRecords';
