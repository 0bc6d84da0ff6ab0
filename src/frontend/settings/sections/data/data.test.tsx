/*
 * Checks the automatic download settings in two ways: through the rendered page with a scripted
 * bridge, and directly through the functions that compute limits and slider steps. The page tests
 * compare what was sent to Telegram with what was stored as a preference. Each test starts with
 * nothing stored, so the page falls back on the preset.
 */
import { screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it } from 'vitest';
import { renderInPage, scriptBridge } from '../../../foundation/testing';
import { useDataStoragePrefsStore } from '../../../telegram/preferences';
import { AUTO_DOWNLOAD_KINDS, AUTO_DOWNLOAD_SIZE_STEPS, nearestStepIndex, withLimit } from './autoDownload';
import { DataStorageSettings } from './DataStorageSettings';

const bridge = scriptBridge();
const MB = 1024 * 1024;
/**
 * Files have a limit of 3 MB here, so a row that reads "Off" shows that the preset was converted
 * and not taken as it is.
 */
const PRESET = {
  _: 'autoDownloadSettings',
  is_auto_download_enabled: true,
  max_photo_file_size: MB,
  max_video_file_size: 10 * MB,
  max_other_file_size: 3 * MB,
  preload_large_videos: true,
  preload_next_audio: false,
  preload_stories: false,
  use_less_data_for_calls: false,
  video_upload_bitrate: 0,
} as const;

/**
 * The accessible name of a row is its label followed by its value, so one pattern checks both.
 */
const shows = (name: RegExp) => screen.findByRole('button', { name });

beforeEach(() => {
  // The store is not reset between tests, since it is kept after a sign-out.
  useDataStoragePrefsStore.setState(({ prefs }) => ({
    prefs: { ...prefs, cachedAutoDownloadSettings: null },
  }));
  bridge.answer('settings:getDataStorage', { cachedAutoDownloadSettings: null });
  // Echoes the change back as the stored result.
  bridge.answer('settings:setDataStorage', (change) => change ?? {});
  bridge.answerTelegram('getAutoDownloadSettingsPresets', { medium: PRESET });
});

it("shows Telegram's preset without files while nothing is stored, and stores no refused change", async () => {
  bridge.answer('telegram:workflow', { error: 'Refused' });
  renderInPage(<DataStorageSettings />);
  await shows(/^Videos Up to 10 MB for all chats/);
  await shows(/^Files Off/);
  await userEvent.click(screen.getByRole('switch', { name: 'Auto-Download Media' }));
  await screen.findByText('Failed to save. Try again.');
  // getByRole throws if nothing matches, so this line is itself a check: the switch is on again
  // after the refusal.
  screen.getByRole('switch', { name: 'Auto-Download Media', checked: true });
  expect(bridge.calls('settings:setDataStorage')).toEqual([]);
});

it('turns one kind off and leaves the others', async () => {
  bridge.answer('telegram:workflow', { error: null });
  renderInPage(<DataStorageSettings />);
  await userEvent.click(await shows(/^Photos Up to/));
  await userEvent.click(screen.getByRole('switch', { name: 'Auto-Download Photos' }));
  await userEvent.click(screen.getByRole('button', { name: 'Save' }));
  // Photos are 0 because the test turned them off, files because the default settings already have
  // them off.
  const settings = { ...PRESET, max_photo_file_size: 0, max_other_file_size: 0 };
  await waitFor(() =>
    expect(bridge.calls('settings:setDataStorage')).toEqual([{ cachedAutoDownloadSettings: settings }]),
  );
  // Telegram received the same settings that were stored.
  expect(bridge.calls('telegram:workflow')).toMatchObject([{ input: { settings } }]);
});

it('turns downloads on with one kind, and leaves everything else as it was', () => {
  const [photos] = AUTO_DOWNLOAD_KINDS;
  const off = { ...PRESET, is_auto_download_enabled: false };
  // A limit above 0 also enables downloads as a whole, which makes the result equal to the preset
  // apart from the photo size.
  expect(withLimit(off, photos, 5 * MB)).toEqual({ ...PRESET, max_photo_file_size: 5 * MB });
  // A limit of 0 does not enable them.
  expect(withLimit(off, photos, 0)).toEqual({ ...off, max_photo_file_size: 0 });
});

it('puts the slider on the nearest step, and between two on the smaller', () => {
  // 3 MB is 2 MB away from both 1 and 5, so the earlier step wins; 20 MB is nearer to 10 than to
  // 50, and 40 MB nearer to 50.
  const steps = [3, 20, 40].map((size) => nearestStepIndex(size * MB, AUTO_DOWNLOAD_SIZE_STEPS));
  expect(steps).toEqual([0, 2, 3]);
});
