import type { DbChangedEvent, SyncStateEvent } from '../../../shared/events';
import type { Channel } from './kinds';

/** What the channels of the workspaces and their synchronisation carry. */
export interface SyncInvokes {
  'quickLinks:resolveIcon': Channel<unknown, unknown>;
  'workspace:retryRecovery': Channel<unknown, unknown>;
  'workspace:watch': Channel<unknown, unknown>;
  'workspace:unwatch': Channel<unknown, unknown>;
  'db:organizations:list': Channel<unknown, unknown>;
  'db:organizations:get': Channel<unknown, unknown>;
  'db:org:subgroups:list': Channel<unknown, unknown>;
  'db:subgroups:get': Channel<unknown, unknown>;
  'db:org:groupChats:list': Channel<unknown, unknown>;
  'db:org:dashboard:overview': Channel<unknown, unknown>;
  'db:org:memberships:list': Channel<unknown, unknown>;
  'db:org:memberships:count': Channel<unknown, unknown>;
  'db:org:memberships:containsUsers': Channel<unknown, unknown>;
  'db:org:memberships:listPaged': Channel<unknown, unknown>;
  'db:org:memberships:listCursor': Channel<unknown, unknown>;
  'db:org:memberships:listEntityCursor': Channel<unknown, unknown>;
  'db:org:memberships:searchCursor': Channel<unknown, unknown>;
  'db:org:memberships:searchEntityCursor': Channel<unknown, unknown>;
  'db:org:memberships:getSortedIndex': Channel<unknown, unknown>;
  'db:memberships:byUser': Channel<unknown, unknown>;
  'db:org:memberships:teamLeadForUsers': Channel<unknown, unknown>;
  'db:org:memberships:subgroupPairsForUsers': Channel<unknown, unknown>;
  'db:org:memberships:subgroupCounts': Channel<unknown, unknown>;
  'db:org:memberships:subgroupMembers': Channel<unknown, unknown>;
  'db:org:notifications:list': Channel<unknown, unknown>;
  'db:org:notifications:state': Channel<unknown, unknown>;
  'sync:setActiveOrg': Channel<unknown, unknown>;
  'sync:setConnectivity': Channel<unknown, unknown>;
}

export interface SyncEvents {
  'workspace:changed': unknown;
  'db:changed': DbChangedEvent;
  'sync:state': SyncStateEvent;
}
