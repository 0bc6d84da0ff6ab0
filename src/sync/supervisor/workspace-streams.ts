import { workspaceSubscriptions } from '../../shared/graphql';
import { logEvent } from '../../shared/log-record';
import { isOrgPatchBatch, type OrgPatchBatch, type OrgPatchEvent } from '../../shared/workspace-records';
import type { AvatarCache } from '../caches/avatar-cache';
import type { SyncStateRepository } from '../projection/sync-state';
import { workspaceTables } from '../projection/tables';
import type { ProjectionWriter } from '../projection/writer';
import { type SubscriptionStatus, statusDetail } from '../realtime/status';
import type { SubscriptionClient } from '../realtime/subscription-client';
import type { Activation, ActiveOrg } from './active-org';
import { type ContactLiveBatch, type ContactSync, isContactLiveBatch } from './contact-sync';
import type { SyncEventEmitter } from './events';
import type { ProjectionLock } from './projection-lock';
import type { SyncSession } from './session';

export interface WorkspaceStreamServices {
  session: SyncSession;
  active: ActiveOrg;
  lock: ProjectionLock;
  syncStateRepo: SyncStateRepository;
  writer: ProjectionWriter;
  avatarCache: AvatarCache;
  emitter: SyncEventEmitter;
  contactSync: ContactSync | null;
  /** Makes one connection; each stream has its own. */
  createClient(): SubscriptionClient;
  /** Called with the status of the stream of the workspace's records. */
  onStatus(status: SubscriptionStatus): void;
  /** The open workspace has changed, or may have while no stream stood: the backend has to be asked soon. */
  onChanged(): void;
}

/** The open workspace's changes as they happen: its records, its contacts, and the contacts of the viewer alone. */
export class WorkspaceStreams {
  private readonly orgSubs: SubscriptionClient;
  private readonly contactWorkspaceSubs: SubscriptionClient;
  private readonly contactViewerSubs: SubscriptionClient;

  constructor(private readonly services: WorkspaceStreamServices) {
    this.orgSubs = services.createClient();
    this.contactWorkspaceSubs = services.createClient();
    this.contactViewerSubs = services.createClient();
  }

  /** Moves all streams to the workspace. They connect on their own time, and again by themselves. */
  start(activation: Activation): void {
    const { contactSync, session } = this.services;
    void this.startOrgStream(activation.orgId);
    if (!contactSync) return;
    const organizationId = activation.orgId;
    const onBatch = (batch: ContactLiveBatch) => this.applyContactBatch(contactSync, activation, batch);
    this.startContactStream(this.contactWorkspaceSubs, '[contact-workspace-subscription]', {
      scopeId: `${organizationId}:workspace`,
      query: contactSync.subscriptions.workspace,
      variables: { organizationId },
      responseField: 'onContactWorkspaceProjectionChanged',
      onBatch,
    });
    const viewerId = session.telegramUserId;
    if (!viewerId) return;
    this.startContactStream(this.contactViewerSubs, '[contact-viewer-subscription]', {
      scopeId: `${organizationId}:${viewerId}`,
      query: contactSync.subscriptions.viewer,
      variables: { organizationId, viewerId },
      responseField: 'onMyContactProjectionChanged',
      onBatch,
    });
  }

  stop(): void {
    for (const client of [this.orgSubs, this.contactWorkspaceSubs, this.contactViewerSubs]) client.stop();
  }

  private async startOrgStream(orgId: string): Promise<void> {
    const { session, onStatus, onChanged } = this.services;
    const isSameSession = session.begin();
    const isWanted = () => isSameSession() && session.isOpen;
    try {
      await this.orgSubs.setSubscription({
        scopeId: orgId,
        query: workspaceSubscriptions.onOrgChange,
        variables: { orgId },
        responseField: 'onOrgChange',
        isBatch: isOrgPatchBatch,
        onBatch: (batch) => void this.applyBatch(batch, isWanted),
        onStanding: onChanged,
        onStatus: (status) => {
          onStatus(status);
          if (status.state !== 'error' || !status.detail) return;
          const { errorCount } = status.detail;
          if (errorCount) logEvent('warn', 'subscription.graphql_error', { errorCount });
          else logEvent('warn', 'Subscription error:', { detail: status.detail });
        },
      });
    } catch (error) {
      onStatus({ state: 'error', detail: statusDetail(error) });
      logEvent('warn', 'subscription.org_start_failed', { detail: statusDetail(error) });
      console.warn('Falling back to periodic sync only.');
    }
  }

  private async applyBatch(batch: OrgPatchBatch, isWanted: () => boolean): Promise<void> {
    const { avatarCache, lock, writer, emitter, onChanged } = this.services;
    const { orgId } = batch;
    try {
      if (!isWanted()) return;
      const events = await avatarCache.cacheOrgEvents(batch.events, isWanted);
      if (!isWanted()) return;
      await lock.run(() => {
        if (!isWanted()) return;
        const hasNews = writer.applyOrgEvents(orgId, this.withoutPastEvents(orgId, events));
        onChanged(); // the contacts' next catch-up tells whether somebody's rights have changed with this
        if (hasNews) emitter.emitDbChanged({ orgId, tables: workspaceTables });
      });
    } catch (error) {
      // The next catch-up brings these changes: live batches never move the cursor.
      logEvent('error', '[subscription avatar cache] failed to apply batch', { error });
    }
  }

  /**
   * A batch may have waited while the workspace was loaded again. What the load already covers would bring
   * back records that were removed since. The workspace's own record is not part of a load.
   */
  private withoutPastEvents(orgId: string, events: readonly OrgPatchEvent[]): readonly OrgPatchEvent[] {
    const cursor = this.services.syncStateRepo.get(orgId)?.cursor;
    if (!cursor) return events;
    return events.filter(({ entityType, cursor: at }) => entityType === 'organization' || at > cursor);
  }

  private startContactStream(
    client: SubscriptionClient,
    name: string,
    request: {
      scopeId: string;
      query: string;
      variables: Record<string, unknown>;
      responseField: string;
      onBatch: (batch: ContactLiveBatch) => void;
    },
  ): void {
    const onStatus = ({ state, detail }: SubscriptionStatus) => {
      if (state === 'error') logEvent('warn', name, { detail });
    };
    client
      .setSubscription({
        ...request,
        isBatch: isContactLiveBatch,
        onStatus,
        onStanding: this.services.onChanged,
      })
      .catch((error) => logEvent('warn', `${name} connection failed`, { detail: statusDetail(error) }));
  }

  private applyContactBatch(contacts: ContactSync, { orgId }: Activation, batch: ContactLiveBatch): void {
    const { active, session, onChanged } = this.services;
    const viewerId = session.telegramUserId;
    const isForUs = batch.organizationId === orgId && (!batch.viewerId || batch.viewerId === viewerId);
    if (!viewerId || !isForUs || !active.isActiveOrg(orgId)) return;
    try {
      contacts.applyLiveBatch(viewerId, orgId, batch);
    } catch (error) {
      // The tick that follows catches up on these changes.
      logEvent('error', 'subscription.contact_batch_failed', { error });
    }
    onChanged();
  }
}
