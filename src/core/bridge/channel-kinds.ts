import type { EventChannel, InvokeChannel, PayloadOf, SendChannel } from './contract';
import type { NoPayload } from './contract/kinds';

/** Channels on which only the main process sends. (`account:deletionEligibility` can also be asked.) */
export type PushedChannel = Exclude<EventChannel, InvokeChannel>;

type ChannelWithoutPayload = {
  [C in InvokeChannel]: [PayloadOf<C>] extends [NoPayload] ? C : never;
}[InvokeChannel];

type ChannelKinds = Record<PushedChannel, 'event'> &
  Record<SendChannel, 'send'> &
  Record<ChannelWithoutPayload, 'ask'> &
  Partial<Record<InvokeChannel, 'ask'>>;

/**
 * How the page uses each channel that is not a request with one payload: `event` listens to the main process,
 * `send` sends it a message, `ask` is a request without a payload. A channel missing here does not compile.
 */
export const channelKinds: Readonly<ChannelKinds> = {
  'workspace:changed': 'event',
  'tdlib-update': 'event',
  'td:changed': 'event',
  'td:bulkMembershipJobsChanged': 'event',
  'account:startupChanged': 'event',
  'account:lifecycleChanged': 'event',
  'auth:requestIdToken': 'event',
  'db:changed': 'event',
  'sync:state': 'event',
  'notifications:openChat': 'event',
  'notifications:playTone': 'event',
  'org:legacyChatRepairReport': 'event',
  'bulk:progress': 'event',
  'contacts:workflowProgress': 'event',
  'contacts:importChanged': 'event',
  'contacts:importReadinessChanged': 'event',
  'contacts:detailChanged': 'event',
  'membershipWorkflow:changed': 'event',
  'media:snapshot': 'event',
  'entity:historyProgress': 'event',

  'auth:idTokenResult': 'send',
  'auth:tokenProviderReady': 'send',
  'auth:tokenProviderUnavailable': 'send',
  'notifications:setActiveChat': 'send',
  'notifications:setRouterReady': 'send',

  'workspace:retryRecovery': 'ask',
  'td:listFolders': 'ask',
  'td:getUnreadCounts': 'ask',
  'td:bulkMembershipJobs:list': 'ask',
  'dialog:openDirectory': 'ask',
  'app:getDownloadsPath': 'ask',
  'db:organizations:list': 'ask',
  'account:getStartup': 'ask',
  'account:getState': 'ask',
  'account:holdsData': 'ask',
  'account:completeReset': 'ask',
  'account:deletionEligibility': 'ask',
  'auth:finalizeDeletedAccount': 'ask',
  'auth:clearSession': 'ask',
  'secure-auth:available': 'ask',
  'secure-auth:clear': 'ask',
  'notifications:getPreferences': 'ask',
  'notifications:consumePendingOpenChat': 'ask',
  'notifications:testDesktopNotification': 'ask',
  'notifications:openSystemSettings': 'ask',
  'settings:getGeneral': 'ask',
  'settings:getDataStorage': 'ask',
  'membershipWorkflow:list': 'ask',
  'observability:revealLogsFolder': 'ask',
  'observability:copyDebugInfo': 'ask',
  'observability:saveDiagnosticsZip': 'ask',
  'observability:getDebugInfo': 'ask',
};
