/** Shared by the contact screens: rules, wording, requests and Telegram lookups. */
export {
  type ContactAccessState,
  contactAccessState,
  isContactUnreachable,
  knownByUserIds,
} from './accessState';
export {
  type ContactCapabilityState,
  getContactCapabilities,
  permissionLock,
  useContactCapabilities,
} from './capabilities';
export { onTablesChanged } from './changes';
export { contactsClient, scopeOf } from './contactsClient';
export { ContactWorkflows, useContactWorkflows } from './contactWorkflows';
export { describeContactError, describeFailures } from './errors';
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
