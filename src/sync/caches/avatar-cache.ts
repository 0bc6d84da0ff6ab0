import { createHash, randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import type { AccountContext } from '../../core/account';
import { type Clock, Slots } from '../../shared/concurrency';
import { maxAvatarImageBytes } from '../../shared/images/limits';
import { logFailure } from '../../shared/log-record';
import { isRecord } from '../../shared/records';
import type { OrgPatchEvent } from '../../shared/workspace-records';
import type { AccountDatabase } from '../account-database';
import { DeadlineError, withDeadline } from '../timers';
import { readLimitedBody } from './limited-body';
import { storeWhileWanted } from './store-file';

export const avatarMaxBytes = maxAvatarImageBytes;
const DOWNLOAD_TIMEOUT_MS = 15_000;
const MAX_DOWNLOADS = 8;
/** How long a store is skipped after a download from it has timed out: workspaces wait for their pictures. */
const SILENT_STORE_PAUSE_MS = 60_000;

const knownExtensions = new Set(['.jpg', '.jpeg', '.png', '.webp', '.gif']);
const unknownExtension = '.img';
const extensionByContentType: Readonly<Record<string, string>> = {
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'image/webp': '.webp',
};

export interface AvatarCacheOptions {
  account: AccountContext;
  database: AccountDatabase;
  clock: Clock;
  files: { readonly avatarCacheDir: string; allowFile(path: string): void };
}

interface WithAvatar {
  avatarType?: string | null;
  avatarImage?: string | null;
  avatarImageUrl?: string | null;
}

/**
 * Keeps the pictures of workspaces and subgroups on disk, and puts the local path in place of the link before a
 * record is stored. Never fails: a picture that cannot be fetched keeps its link.
 */
export class AvatarCache {
  private readonly cacheDir: string;
  private readonly downloads = new Slots(MAX_DOWNLOADS);
  /** Until when a store is skipped, by its address. */
  private readonly silentStores = new Map<string, number>();

  constructor(private readonly options: AvatarCacheOptions) {
    this.cacheDir = options.files.avatarCacheDir;
    mkdirSync(this.cacheDir, { recursive: true });
  }

  /** Lets the page see the pictures that stored records name, as after a start. */
  registerPersistedAvatarFiles(): void {
    try {
      const folder = resolve(this.cacheDir) + sep;
      const images = this.options.database.read((db) =>
        db
          .prepare(
            `SELECT avatarImage FROM organizations WHERE status <> 'removed' AND avatarImage IS NOT NULL
             UNION SELECT avatarImage FROM subgroups WHERE status <> 'removed' AND avatarImage IS NOT NULL`,
          )
          .pluck()
          .all(),
      );
      for (const image of images) {
        const path = resolve(String(image));
        if (path.startsWith(folder)) this.options.files.allowFile(path);
      }
    } catch (error) {
      console.warn('[avatar-cache] failed to register persisted avatars', error);
      logFailure('avatar_cache.register_failed', error);
    }
  }

  /**
   * The events, with the pictures of workspaces and subgroups replaced by local copies. Those that the backend could not
   * give (null) are left to the next audit.
   */
  async cacheOrgEvents(
    received: ReadonlyArray<OrgPatchEvent | null>,
    isCurrent: () => boolean = always,
  ): Promise<readonly OrgPatchEvent[]> {
    const events = received.filter((event) => event !== null);
    if (!events.some(hasAvatar)) return events;
    return Promise.all(
      events.map(async (event) =>
        hasAvatar(event)
          ? { ...event, payload: await this.cacheAvatarEntity(event.payload as WithAvatar, isCurrent) }
          : event,
      ),
    );
  }

  cacheAvatarEntities<R extends WithAvatar>(
    entities: readonly R[],
    isCurrent: () => boolean = always,
  ): Promise<R[]> {
    return Promise.all(entities.map((entity) => this.cacheAvatarEntity(entity, isCurrent)));
  }

  async cacheAvatarEntity<R extends WithAvatar>(entity: R, isCurrent: () => boolean = always): Promise<R> {
    if (entity.avatarType !== 'image') return entity;
    const link = entity.avatarImageUrl ?? entity.avatarImage;
    if (link === undefined) return entity; // the backend could not tell
    const image = (await this.cacheAvatarSource(link, isCurrent)) || null;
    return { ...entity, avatarImage: image, avatarImageUrl: image };
  }

  /** The path of the local copy, or the source itself when there is none. */
  async cacheAvatarSource(source: string | null, isCurrent: () => boolean = always): Promise<string | null> {
    if (!source) return null;
    const key = source.startsWith('https://') ? avatarStableKey(source) : null;
    if (!key) return source;
    const session = this.options.account.taskDrain.getSignal();
    const isWanted = () =>
      !session?.aborted && isCurrent() && this.options.account.accountLifecycle.isAccountActive();
    const name = createHash('sha1').update(key).digest('hex');
    const show = (path: string) => {
      this.options.files.allowFile(path);
      return path;
    };
    try {
      const known = join(this.cacheDir, name + avatarExtension(key, null));
      if (await isFilled(known)) return isWanted() ? show(known) : source;
      return await this.downloads.run(async () => {
        if (!isWanted() || this.isStoreSilent(source)) return source;
        const { bytes, contentType } = await this.download(source, session);
        const path = join(this.cacheDir, name + avatarExtension(key, contentType));
        const staged = join(this.cacheDir, '.staging', String(process.pid), `${name}-${randomUUID()}.tmp`);
        const isStored = await storeWhileWanted({ path, staged }, bytes, this.options.clock.now(), isWanted);
        return isStored ? show(path) : source;
      });
    } catch (error) {
      console.warn('[avatar-cache] failed to cache avatar', key, error);
      logFailure('avatar_cache.store_failed', error);
      return source;
    }
  }

  private isStoreSilent(source: string): boolean {
    return (this.silentStores.get(new URL(source).origin) ?? 0) > this.options.clock.now();
  }

  private download(source: string, session: AbortSignal | null) {
    const { clock } = this.options;
    return withDeadline(
      clock,
      DOWNLOAD_TIMEOUT_MS,
      async (signal) => {
        const response = await fetch(source, { signal });
        const contentType = response.headers.get('content-type');
        try {
          if (!response.ok) throw new Error(`avatar download failed with status ${response.status}`);
          if (contentType !== null && !contentType.startsWith('image/')) {
            throw new Error(`unexpected avatar content-type: ${contentType}`);
          }
        } catch (error) {
          await response.body?.cancel();
          throw error;
        }
        const bytes = await readLimitedBody(response, avatarMaxBytes, 'avatar too large');
        if (bytes.length === 0) throw new Error('empty avatar response');
        return { bytes, contentType };
      },
      session,
    ).catch((error) => {
      if (error instanceof DeadlineError) {
        this.silentStores.set(new URL(source).origin, clock.now() + SILENT_STORE_PAUSE_MS);
      }
      throw error;
    });
  }
}

const always = () => true;

/** Payloads that come as JSON text are left alone. */
function hasAvatar({ entityType, payload }: OrgPatchEvent): boolean {
  if (!isRecord(payload)) return false;
  const { __typename: typeName } = payload;
  return (
    typeName === 'Organization' ||
    typeName === 'Subgroup' ||
    entityType === 'organization' ||
    entityType === 'subgroup'
  );
}

/**
 * The part of a picture's link that stays when host and signature change; null when the link has no such
 * part.
 */
export function avatarStableKey(link: string): string | null {
  try {
    const path = decodeURIComponent(new URL(link).pathname);
    return /\/(avatars(?:\/.*)?)$/s.exec(path)?.[1] ?? null;
  } catch {
    return null; // no address, or one that is not encoded as an address is
  }
}

/** Only the extensions of pictures are taken from a link: it comes from outside. */
export function avatarExtension(key: string, contentType: string | null): string {
  const extension = extname(key).toLowerCase();
  if (extension) return knownExtensions.has(extension) ? extension : unknownExtension;
  return extensionByContentType[contentType ?? ''] ?? unknownExtension;
}

async function isFilled(path: string): Promise<boolean> {
  try {
    const file = await stat(path);
    return file.isFile() && file.size > 0;
  } catch {
    return false; // not there yet
  }
}
