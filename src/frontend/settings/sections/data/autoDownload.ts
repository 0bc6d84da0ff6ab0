/*
 * Holds the rules for automatic download limits: their steps, their wording, and how they are read
 * and saved. Limits are in bytes, and 0 stands for off. Default settings come from Telegram's
 * presets; changed ones are sent back as a complete object.
 */
import { type AutoDownloadSettings, autoDownloadDefaultOf } from '../../../../shared/preferences';
import { invokeOrThrow, workflow } from '../../../telegram/data';

const KB = 1024;
const MB = 1024 * KB;
const GB = 1024 * MB;

export const DEFAULT_LIMIT_BYTES = 10 * MB;
/**
 * Must stay in ascending order: the slider uses the index as its position, and nearestStepIndex
 * settles a tie by taking the earlier step.
 */
export const AUTO_DOWNLOAD_SIZE_STEPS = [MB, 5 * MB, 10 * MB, 50 * MB, 100 * MB, 500 * MB, GB, 1.5 * GB];

/**
 * `as const` keeps the field names literal, so that they can index the settings.
 */
export const AUTO_DOWNLOAD_KINDS = [
  { kind: 'photos', label: 'Photos', field: 'max_photo_file_size' },
  { kind: 'videos', label: 'Videos', field: 'max_video_file_size' },
  { kind: 'files', label: 'Files', field: 'max_other_file_size' },
] as const;

export type AutoDownloadKind = (typeof AUTO_DOWNLOAD_KINDS)[number];

/** 0 if this kind is not downloaded. */
export const limitOf = (settings: AutoDownloadSettings, { field }: AutoDownloadKind) =>
  settings.is_auto_download_enabled ? settings[field] : 0;

/** The settings with one kind of media changed; a limit of 0 turns it off. */
export const withLimit = (
  current: AutoDownloadSettings,
  { field }: AutoDownloadKind,
  limit: number,
): AutoDownloadSettings => ({
  ...current,
  [field]: limit,
  is_auto_download_enabled: current.is_auto_download_enabled || limit > 0,
});

/**
 * 1,000,000 bytes are below 1 MB here and read "977 KB".
 */
const wholeUnits = (bytes: number) =>
  bytes < MB ? `${Math.round(bytes / KB)} KB` : `${Math.round(bytes / MB)} MB`;

export const formatSizeLimit = (bytes: number) =>
  bytes > 0 ? `Up to ${wholeUnits(bytes)} for all chats` : 'Off';

/**
 * Number drops a trailing zero: "1 GB" but "1.5 GB".
 */
export const formatByteSize = (bytes: number) =>
  bytes < GB ? wholeUnits(bytes) : `${Number((bytes / GB).toFixed(1))} GB`;

/** If two steps are equally near, returns the earlier one. */
export function nearestStepIndex(bytes: number, steps: readonly number[]): number {
  const distances = steps.map((step) => Math.abs(step - bytes));
  // For an empty list indexOf gives -1, which is raised to 0.
  return Math.max(0, distances.indexOf(Math.min(...distances)));
}

export const readDefaultSettings = async () =>
  autoDownloadDefaultOf(await invokeOrThrow('getAutoDownloadSettingsPresets'));

export const saveAutoDownloadSettings = (settings: AutoDownloadSettings) =>
  workflow('autoDownloadSettings', { settings });
