/** The current state of a group: its records, administrators and members, for its panel and settings. */

export {
  changeMember,
  describeStanding,
  removeMember,
  type Standing,
  standingOf,
  unbanUser,
} from './memberStatus';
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
