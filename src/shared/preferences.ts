import { isRecord } from './records';

// Each record has one normaliser, used on every read and write of its file and on the page's copy: whatever
// is missing or of the wrong type falls back to its default, and unknown fields are dropped.

export interface GeneralPreferences {
  checkSpelling: boolean;
  correctSpelling: boolean;
  copyTextFormatting: boolean;
  sendLargePhotos: boolean;
  sendMode: SendMode;
}

/** The key that sends a message; the other one begins a new line. */
export type SendMode = 'enter' | 'cmd-enter';

export interface DataStoragePreferences {
  autoplayGifs: boolean;
  autoplayVideos: boolean;
  /** The last auto-download settings that Telegram returned. */
  cachedAutoDownloadSettings: AutoDownloadSettings | null;
  /** An absolute folder, not checked to exist. */
  defaultDownloadFolder: string | null;
}

/** TDLib's `autoDownloadSettings`; sizes in bytes, the bit rate in kbit/s. */
export interface AutoDownloadSettings {
  _: 'autoDownloadSettings';
  is_auto_download_enabled: boolean;
  max_photo_file_size: number;
  max_video_file_size: number;
  max_other_file_size: number;
  video_upload_bitrate: number;
  preload_large_videos: boolean;
  preload_next_audio: boolean;
  preload_stories: boolean;
  use_less_data_for_calls: boolean;
}

export interface NotificationPreferences {
  enabled: boolean;
  showPreview: boolean;
  /** Follows from `tone`: false when that is `none`. */
  sound: boolean;
  tone: NotificationTone;
  badgeEnabled: boolean;
  bounceDockIcon: boolean;
  quietHoursEnabled: boolean;
  /** Local time of day as "HH:MM". */
  quietHoursStart: string | null;
  quietHoursEnd: string | null;
}

/** `default` is the system's own sound, `none` silence; the window synthesises the others. */
export const notificationTones = [
  'default',
  'chime',
  'ping',
  'pop',
  'bell',
  'pulse',
  'ascend',
  'none',
] as const;

export type NotificationTone = (typeof notificationTones)[number];

export function normalizeGeneralPreferences(value: unknown): GeneralPreferences {
  const stored = recordOrEmpty(value);
  return {
    checkSpelling: flag(stored.checkSpelling, false),
    correctSpelling: flag(stored.correctSpelling, false),
    copyTextFormatting: flag(stored.copyTextFormatting, true),
    sendLargePhotos: flag(stored.sendLargePhotos, false),
    sendMode: stored.sendMode === 'cmd-enter' ? 'cmd-enter' : 'enter',
  };
}

export function normalizeDataStoragePreferences(value: unknown): DataStoragePreferences {
  const stored = recordOrEmpty(value);
  return {
    autoplayGifs: flag(stored.autoplayGifs, true),
    autoplayVideos: flag(stored.autoplayVideos, true),
    cachedAutoDownloadSettings: normalizeAutoDownloadSettings(stored.cachedAutoDownloadSettings),
    defaultDownloadFolder: normalizeDownloadFolder(stored.defaultDownloadFolder),
  };
}

export function normalizeAutoDownloadSettings(value: unknown): AutoDownloadSettings | null {
  if (!isRecord(value)) return null;
  return {
    _: 'autoDownloadSettings',
    is_auto_download_enabled: flag(value.is_auto_download_enabled, true),
    max_photo_file_size: positiveIntegerOrZero(value.max_photo_file_size),
    max_video_file_size: positiveIntegerOrZero(value.max_video_file_size),
    max_other_file_size: positiveIntegerOrZero(value.max_other_file_size),
    video_upload_bitrate: positiveIntegerOrZero(value.video_upload_bitrate),
    preload_large_videos: flag(value.preload_large_videos, false),
    preload_next_audio: flag(value.preload_next_audio, false),
    preload_stories: flag(value.preload_stories, false),
    use_less_data_for_calls: flag(value.use_less_data_for_calls, false),
  };
}

/** The default until the user has stored settings: Telegram's medium preset, without documents. */
export function autoDownloadDefaultOf(presets: { medium: AutoDownloadSettings }): AutoDownloadSettings {
  return { ...presets.medium, max_other_file_size: 0 };
}

// A Unix path, a network path, or a Windows path with its drive.
const absolutePath = /^(?:\/|\\\\|[a-z]:[\\/])/i;

export function normalizeDownloadFolder(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const folder = value.trim();
  return absolutePath.test(folder) ? folder : null;
}

export function normalizeNotificationPreferences(value: unknown): NotificationPreferences {
  const stored = recordOrEmpty(value);
  const toneOfSound = stored.sound === false ? 'none' : 'default';
  const tone = isNotificationTone(stored.tone) ? stored.tone : toneOfSound;
  return {
    enabled: flag(stored.enabled, true),
    showPreview: flag(stored.showPreview, true),
    sound: tone !== 'none',
    tone,
    badgeEnabled: flag(stored.badgeEnabled, true),
    bounceDockIcon: flag(stored.bounceDockIcon, true),
    quietHoursEnabled: flag(stored.quietHoursEnabled, false),
    quietHoursStart: textOrNull(stored.quietHoursStart),
    quietHoursEnd: textOrNull(stored.quietHoursEnd),
  };
}

/** Lays a change over the current record; switching only `sound` keeps a chosen tone where it can. */
export function mergeNotificationPreferences(
  current: NotificationPreferences,
  patch: Partial<NotificationPreferences> = {},
): NotificationPreferences {
  const merged = { ...current, ...patch };
  if (!isNotificationTone(patch.tone) && typeof patch.sound === 'boolean') {
    const audibleTone = current.tone === 'none' ? 'default' : current.tone;
    merged.tone = patch.sound ? audibleTone : 'none';
  }
  return normalizeNotificationPreferences(merged);
}

function isNotificationTone(value: unknown): value is NotificationTone {
  return (notificationTones as readonly unknown[]).includes(value);
}

function recordOrEmpty(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

function flag(value: unknown, fallback: boolean): boolean {
  return typeof value === 'boolean' ? value : fallback;
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

function positiveIntegerOrZero(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? Math.floor(value) : 0;
}
