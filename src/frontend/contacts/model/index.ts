/** Shared by the contact screens: rules, wording, requests, Telegram lookups and the cache of contacts. */
export {
  type ContactAccessState,
  contactAccessState,
  isContactUnreachable,
  knownByUserIds,
} from './accessState';
export {
  type ContactCapabilityState,
  disabledReason,
  getContactCapabilities,
  useContactCapabilities,
} from './capabilities';
export { onTablesChanged } from './changes';
export { contactsClient, fetchSubgroupContacts, scopeOf } from './contactsClient';
export { useContactCountsBySubgroup, useWorkspaceContactsStore } from './contactsStore';
export { describeContactError, describeFailures, nameSome } from './errors';
export {
  readDisplayNames,
  useContactOwnerName,
  usePrivateChats,
  useTelegramProfileExtras,
  useTelegramUsernames,
  useUserDisplayNames,
} from './telegramLookups';
export {
  countCodePoints,
  formatLabelSummary,
  formatShortDate,
  formatUsername,
  type NamedItem,
  type NameMap,
  namesById,
  WORKSPACE_MEMBER,
} from './wording';
