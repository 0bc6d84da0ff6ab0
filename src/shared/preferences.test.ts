import { describe, expect, it } from 'vitest';
import {
  mergeNotificationPreferences,
  normalizeDataStoragePreferences,
  normalizeDownloadFolder,
  normalizeGeneralPreferences,
  normalizeNotificationPreferences,
} from './preferences';

it('falls back to the default field by field and drops unknown fields', () => {
  const defaults = normalizeGeneralPreferences('broken');
  expect(defaults).toEqual({
    checkSpelling: false,
    correctSpelling: false,
    copyTextFormatting: true,
    sendLargePhotos: false,
    sendMode: 'enter',
  });
  expect(
    normalizeGeneralPreferences({ checkSpelling: true, copyTextFormatting: 'no', sendMode: 'tab', extra: 1 }),
  ).toEqual({ ...defaults, checkSpelling: true });
});

it('rounds sizes and completes cached auto-download settings', () => {
  const stored = { cachedAutoDownloadSettings: { max_photo_file_size: 1048576.7, preload_stories: 'yes' } };
  expect(normalizeDataStoragePreferences(stored)).toEqual({
    autoplayGifs: true,
    autoplayVideos: true,
    defaultDownloadFolder: null,
    cachedAutoDownloadSettings: {
      _: 'autoDownloadSettings',
      is_auto_download_enabled: true,
      max_photo_file_size: 1048576,
      max_video_file_size: 0,
      max_other_file_size: 0,
      video_upload_bitrate: 0,
      preload_large_videos: false,
      preload_next_audio: false,
      preload_stories: false,
      use_less_data_for_calls: false,
    },
  });
});

it.each([
  [' /home/ann/Downloads ', '/home/ann/Downloads'],
  ['\\\\server\\share', '\\\\server\\share'],
  ['d:/files', 'd:/files'],
  ['Downloads', null],
  ['d:files', null],
  [7, null],
])('takes the download folder %j as %j', (folder, expected) => {
  expect(normalizeDownloadFolder(folder)).toBe(expected);
});

describe('notification preferences', () => {
  it.each([
    [{}, 'default', true],
    [{ sound: false }, 'none', false],
    [{ sound: false, tone: 'bell' }, 'bell', true],
    [{ sound: true, tone: 'none' }, 'none', false],
    [{ sound: true, tone: 'drum' }, 'default', true],
  ])('reads %j as tone %s', (stored, tone, sound) => {
    expect(normalizeNotificationPreferences(stored)).toMatchObject({ tone, sound, quietHoursStart: null });
  });

  it.each([
    ['default', { sound: false }, 'none'],
    ['none', { sound: true }, 'default'],
    ['chime', { sound: true }, 'chime'],
    ['chime', { sound: false, tone: 'ping' }, 'ping'],
    ['chime', { enabled: false }, 'chime'],
  ] as const)('changes tone %s by %j to %s', (tone, patch, expected) => {
    const current = normalizeNotificationPreferences({ tone });
    expect(mergeNotificationPreferences(current, patch)).toMatchObject({
      tone: expected,
      sound: expected !== 'none',
    });
  });
});
