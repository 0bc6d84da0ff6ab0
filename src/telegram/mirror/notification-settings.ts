import { type Db, prepared } from '../../services/sqlite';
import { parseRecord } from '../../shared/records';
import { type Loose, type Td, typeName } from './td';

type Settings = Loose<Td.chatNotificationSettings>;
export type ScopeSettings = Loose<Td.scopeNotificationSettings>;
export type NotificationScope = Td.NotificationSettingsScope['_'];

/** The settings in force, where some are left to a default: of a chat to its kind, of a topic to its chat. */
export function effectiveNotificationSettings<Own extends Settings | null | undefined>(
  own: Own,
  defaults: ScopeSettings | Settings | null | undefined,
): Own {
  if (!own || !defaults) return own;
  const { mute_for = 0, sound_id, show_preview } = defaults;
  return {
    ...own,
    ...(own.use_default_mute_for && { mute_for }),
    ...(own.use_default_sound && { sound_id }),
    ...(own.use_default_show_preview && { show_preview }),
  };
}

/** Whether any muted time is left. */
export function isMuted(settings: Pick<Settings, 'mute_for'> | null | undefined): 0 | 1 {
  return (settings?.mute_for ?? 0) > 0 ? 1 : 0;
}

/**
 * Compares without the exact `mute_for`: Telegram counts it down, so it differs each time though nothing has
 * changed.
 */
export function haveSameEffect(
  a: Settings | ScopeSettings | null,
  b: Settings | ScopeSettings | null,
): boolean {
  return isMuted(a) === isMuted(b) && a?.sound_id === b?.sound_id && a?.show_preview === b?.show_preview;
}

/** The kind of chat whose settings the user has made for all at once. */
export function notificationScopeOf(type: Td.ChatType | undefined): NotificationScope {
  const kind = typeName(type);
  if (kind === 'chatTypePrivate' || kind === 'chatTypeSecret') return 'notificationSettingsScopePrivateChats';
  return (type as Loose<Td.chatTypeSupergroup> | undefined)?.is_channel
    ? 'notificationSettingsScopeChannelChats'
    : 'notificationSettingsScopeGroupChats';
}

export interface NotificationScopesRepository {
  get(scope: NotificationScope): ScopeSettings | null;
  set(scope: NotificationScope, settings: ScopeSettings): void;
}

export function createNotificationScopesRepository(db: Db): NotificationScopesRepository {
  const read = prepared<{ settings_json: string }>(
    db,
    'SELECT settings_json FROM td_notification_scopes WHERE scope = ?',
  );
  const write = prepared(
    db,
    'INSERT OR REPLACE INTO td_notification_scopes (scope, settings_json) VALUES (?, ?)',
  );
  return {
    get: (scope) => parseRecord(read.get(scope)?.settings_json),
    set(scope, settings) {
      write.run(scope, JSON.stringify(settings));
    },
  };
}
