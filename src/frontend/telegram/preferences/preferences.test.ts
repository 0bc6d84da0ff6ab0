/*
 * Checks the settings stores, the stored appearance, Premium limits, the sharing option and name
 * colours. The stores are shared by the whole module and keep their state, so the order of steps
 * within a test matters.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { describe, expect, it } from 'vitest';
import { useUserStore } from '../../foundation/stores';
import { scriptBridge } from '../../foundation/testing';
import { readStoredAppearance, useAppearanceStore } from './appearance';
import { disableSharingStep } from './disableSharing';
import { accentBackground, accentColorOf, accentColorsOf, resolveSenderNameColor } from './nameColors';
import { usePremiumLimit } from './premium';
import { useDataStoragePrefsStore, useGeneralPrefsStore } from './settingsStores';

const bridge = scriptBridge();

describe('settings', () => {
  it('are read once for all, and again only after a failure', async () => {
    const { load } = useDataStoragePrefsStore.getState();
    // No answer is scripted yet, so this read fails and the defaults serve.
    await Promise.all([load(), load()]);
    expect(useDataStoragePrefsStore.getState()).toMatchObject({
      isLoaded: true,
      prefs: { autoplayGifs: true },
    });

    bridge.answer('settings:getDataStorage', { autoplayGifs: false });
    await load();
    await load();
    expect(useDataStoragePrefsStore.getState().prefs.autoplayGifs).toBe(false);
    // The two simultaneous loads share one request, and the load after the failure sends another.
    // The last load finds the settings read and sends nothing.
    expect(bridge.calls('settings:getDataStorage')).toHaveLength(2);
  });

  it('show a change at once, and what is really stored when it fails', async () => {
    // Only reading is answered, not saving, so the change below fails and the stored value is read
    // again.
    bridge.answer('settings:getGeneral', { sendMode: 'enter' });
    await useGeneralPrefsStore.getState().load();
    const saving = useGeneralPrefsStore.getState().setPreference('sendMode', 'cmd-enter');
    // Checked before the save is awaited, since the change has to show at once.
    expect(useGeneralPrefsStore.getState().prefs.sendMode).toBe('cmd-enter');
    await saving;
    expect(bridge.calls('settings:setGeneral')).toEqual([{ sendMode: 'cmd-enter' }]);
    expect(useGeneralPrefsStore.getState().prefs.sendMode).toBe('enter');
  });
});

it('reads the appearance over its defaults, and what it has written', () => {
  // A partial record replaces only the fields it names.
  localStorage.setItem('zulvo.settings.appearance', '{"textSize": 17}');
  expect(readStoredAppearance()).toEqual({ bubbleMode: false, textSize: 17, autoNightMode: false });
  localStorage.setItem('zulvo.settings.appearance', 'no JSON');
  expect(readStoredAppearance().textSize).toBe(15);

  useAppearanceStore.getState().setPref('bubbleMode', true);
  // The text size is 15, not 17: the store took its values when its module was loaded, before this
  // test wrote any, and a change writes all three settings.
  expect(readStoredAppearance()).toEqual({ bubbleMode: true, textSize: 15, autoNightMode: false });
});

describe('a Premium limit', () => {
  it("is the table's until Telegram has named it, which it does as text", async () => {
    // The three limits differ so that their source is clear: 1024 and 4096 come from the table,
    // without and with Premium, and 2048 from Telegram.
    bridge.answerTelegram('getOption', { _: 'optionValueInteger', value: '2048' });
    const { result } = renderHook(() => usePremiumLimit('caption'));
    expect(result.current.max).toBe(1024);
    act(() => useUserStore.getState().setUser({ is_premium: true } as Td.user));
    expect(result.current.max).toBe(4096);
    await waitFor(() => expect(result.current.max).toBe(2048));
  });

  it('follows what Telegram announces', async () => {
    bridge.answerTelegram('getOption', { _: 'optionValueInteger', value: '70' });
    const { result } = renderHook(() => usePremiumLimit('bio'));
    await waitFor(() => expect(bridge.telegramCalls('getOption')).toEqual([{ name: 'bio_length_max' }]));
    const announce = (name: string, value: string) =>
      bridge.emitUpdate({ _: 'updateOption', name, value: { _: 'optionValueInteger', value } });
    announce('chat_folder_count_max', '30');
    // An update for another option must leave this limit alone.
    expect(result.current.max).toBe(70);
    announce('bio_length_max', '140');
    expect(result.current.max).toBe(140);
  });
});

it('takes Premium to disable sharing, but not to enable it', () => {
  expect(disableSharingStep(false, false)).toEqual({ kind: 'premiumPrompt' });
  expect(disableSharingStep(false, true)).toEqual({ kind: 'toggle', isProtected: true });
  expect(disableSharingStep(true, false)).toEqual({ kind: 'toggle', isProtected: false });
});

it('colours a name by its accent, else by its id', () => {
  // 255 needs leading zeros to become #0000ff, and -1 is cut to 24 bits, which gives #ffffff.
  const accents = { 9: { dark_theme_colors: [255, -1] } };
  // 9 is in the table, 0 is built in, and 40 is neither and gets the default.
  expect([9, 0, 40].map((id) => accentColorOf(accents, id))).toEqual(['#0000ff', '#FC5C51', '#479DFF']);
  expect(accentBackground(accentColorsOf(accents, 9))).toBe(
    'linear-gradient(135deg, #0000ff 0 50%, #ffffff 50% 100%)',
  );

  const group = { _: 'messageSenderChat', chat_id: -1001 } as const;
  // Accent 0 is a real accent and must not be taken for a missing one.
  expect(resolveSenderNameColor(accents, { accent_color_id: 0 }, group)).toBe('#FC5C51');
  // 1001 divides by the seven palette colours without remainder, which picks the first, red.
  expect(resolveSenderNameColor(accents, null, group)).toBe('var(--color-name-red)');
  expect(resolveSenderNameColor(accents, null, null)).toBe('var(--color-name-blue)');
});
