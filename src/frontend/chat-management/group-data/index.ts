/** A group as Telegram has it now: its records, administrators and members, for the panels that show and change it. */

export {
  type GroupMember,
  MEMBER_TAG_MAX_LENGTH,
  readKnownUsers,
  useGroupMembers,
  userIdOfSender,
} from './members';
export { normalizePublicLink, PUBLIC_LINK_PREFIX, publicAddress } from './publicLink';
export { type GroupAdministrator, type ShownGroup, useGroup } from './useGroup';
export type { GroupRecords } from './useGroupRecords';
