/*
 * Drives the rendered footer the way a user would and checks what comes out of it: requests
 * recorded by a scripted bridge, the text of the editor, and the stored drafts. A test usually
 * scripts answers first, renders the footer for a chat, then types, presses or drops, and reads
 * the result. All tests talk to one shared bridge, which the small helpers at the top close over.
 * Where timing matters, an answer is held back as a deferred promise, or the clock is frozen, so
 * that the test decides what happens in between. Texts that arrive through a promise are polled
 * for; assertions without polling also prove that the effect was immediate.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { systemClock } from '../../../shared/concurrency';
import type { MessagingSendResult } from '../../../shared/telegram-conversations';
import { useComposerDraftsStore, useMainChatStore } from '../../foundation/stores';
import { deferred, type Sample, scriptBridge } from '../../foundation/testing';
import { attachmentFromPath } from '../../telegram/content';
import { takeTurn } from '../../telegram/media';
import { useGeneralPrefsStore } from '../../telegram/preferences';
import { type FooterBots, forwardDraft } from '.';
import { drop, editor, message, press, privateChat, renderFooter, SENT, supergroup, write } from './testing';
import * as microphone from './voice/microphone';
import * as repack from './voice/repack';

const bridge = scriptBridge();
// Only the slow mode tests install fake timers. Left in place, they would keep the timers of later
// tests from firing until somebody advanced the clock.
afterEach(() => vi.useRealTimers());

/**
 * The title is needed by the test that looks for "Not sent to Ann". The group has the chat id -5,
 * so its supergroup id in change events is the positive '5'.
 */
const [ann, bob, group] = [privateChat(1, { title: 'Ann' }), privateChat(2), supergroup(-5)];
const BOLD = { _: 'textEntityTypeBold' } as const;
/**
 * A refusal is a request that resolves with an error inside its result. This differs from
 * bridge.fail, so both ways of failing are exercised.
 */
const refusal = (error: string) => ({ result: { error }, draftCleanupError: null });
const sends = () => bridge.calls('messaging:send');
/**
 * Expects sends with a single input_message_content. An album carries input_message_contents
 * instead and would make this throw, so tests with albums read the params directly.
 */
const sentTexts = () =>
  sends().map(({ params }) => (params.input_message_content as Td.inputMessageText).text);
const click = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * Reads the tray through its remove buttons: "Remove " has seven characters, so "Remove a.png"
 * yields "a.png". An empty tray gives an empty list and does not throw.
 */
const attached = () => screen.queryAllByLabelText(/^Remove /).map((button) => button.ariaLabel?.slice(7));
/**
 * Has to be awaited: the poll retries until the text matches, and an unawaited one would let the
 * test go on before the text has arrived.
 */
const expectShown = (text: string) => expect.poll(() => editor().textContent).toBe(text);
/**
 * Sets only what the next request for the supergroup is answered with. A footer that is already
 * rendered learns of it through a td:changed event, so tests that change the standing midway emit
 * one. With null, the answer holds no status at all.
 */
const standAs = (status: Sample<Td.ChatMemberStatus> | null) =>
  bridge.answer('td:getSupergroup', { statusRaw: status && JSON.stringify(status) });

/**
 * Keeps a request pending until the returned function is called with its result. That function
 * resolves inside act, so awaiting it also lets React apply the updates that follow, and
 * assertions can come directly after.
 */
function hold(channel: 'messaging:send' | 'messaging:edit') {
  const answer = deferred<Sample<MessagingSendResult>>();
  bridge.answer(channel, answer.promise);
  return (result: Sample<MessagingSendResult>) => act(async () => answer.resolve(result));
}

/**
 * Replaces the recorder, the repacking and the saving, so the blob is never decoded. A recording
 * can end in two ways: through finish, or through unplug, which resolves its ended promise. The
 * clock starts at 0, so the value that a test sets later is the length of the recording: 61_000
 * gives 61 seconds.
 */
function standInForMicrophone() {
  const unplugged = deferred<void>();
  const finish = vi.fn(async () => new Blob(['sound']));
  const recording = { ended: unplugged.promise, finish, discard: vi.fn() };
  vi.spyOn(microphone, 'openMicrophone').mockResolvedValue(recording);
  vi.spyOn(repack, 'repackAsOgg').mockResolvedValue(new ArrayBuffer(8));
  bridge.answer('save-pasted-file', '/pasted/voice.ogg');
  const now = vi.spyOn(systemClock, 'now').mockReturnValue(0);
  return { recording, now, unplug: () => act(async () => unplugged.resolve()) };
}

describe('keys', () => {
  it('begins with what was typed since the chat was chosen', async () => {
    useMainChatStore.getState().setMainSelectedChatId(1);
    // No footer exists yet, so these keys can reach the editor only if they were remembered for
    // the selected chat. The selected id has to be Ann's, 1, and has to be set before the keys are
    // pressed.
    for (const key of 'Hi Ann') fireEvent.keyDown(document.body, { key });
    renderFooter(bridge, { chat: ann });
    await expectShown('Hi Ann');
    press('Enter');
    expect(sentTexts()).toMatchObject([{ text: 'Hi Ann' }]);
  });

  it('sends with Enter, but neither an empty text nor during a composition', () => {
    renderFooter(bridge, { chat: ann });
    press('Enter');
    // Switches bold on for the next letter; the same press after the "a" switches it off again, so
    // that what follows is plain.
    press('b', { ctrlKey: true });
    write('a');
    press('b', { ctrlKey: true });
    press('Enter', { shiftKey: true });
    write('**b**');
    press('Enter', { isComposing: true });
    expect(sends()).toEqual([]);

    press('Enter');
    // Arrays are compared with their lengths, so there is exactly one entity: the "a" made bold by
    // the keyboard. The asterisks around the "b" stay ordinary characters.
    expect(sentTexts()).toMatchObject([{ text: 'a\n**b**', entities: [{ offset: 0, length: 1 }] }]);
    expect(editor().textContent).toBe('');
  });

  it('breaks the line with Enter where the user sends with Ctrl and Enter', () => {
    useGeneralPrefsStore.setState(({ prefs }) => ({
      isLoaded: true,
      prefs: { ...prefs, sendMode: 'cmd-enter' },
    }));
    renderFooter(bridge, { chat: ann });
    write('a');
    press('Enter');
    write('b');
    press('Enter', { ctrlKey: true });
    // A list of one entry also proves that the first Enter sent nothing, for otherwise "a" would
    // have been a message of its own.
    expect(sentTexts()).toMatchObject([{ text: 'a\nb' }]);
  });

  it('completes members and emoji, and records an emoji once it is sent', async () => {
    const users = [
      { id: 1, first_name: 'Ann', usernames: { active_usernames: ['ann1'] } },
      { id: 2, first_name: 'Anton' },
    ];
    bridge.answer('entity:members', { users });
    bridge.answerTelegram('searchEmojis', { emoji_keywords: [{ emoji: '🙂' }, { emoji: '😄' }] });
    renderFooter(bridge, { chat: group });
    // The first row takes the first member, by username. In the second, ArrowUp goes from the
    // first entry round to the last, Anton, who has no username and is inserted by name. In the
    // third, ArrowRight moves to the second emoji. The blanks in the sent text are not typed here,
    // so completing adds them.
    for (const [typed, keys] of [
      ['@an', ['Enter']],
      ['@an', ['ArrowUp', 'Tab']],
      [':smi', ['ArrowRight', 'Enter']],
    ] as const) {
      write(typed);
      // The suggestions depend on an answer from the bridge. A key pressed before the list is
      // there would go to the editor, and Enter would send the unfinished word.
      await screen.findByRole('listbox');
      for (const key of keys) press(key);
    }
    // Choosing an emoji must not record it yet; the entry appears only after the send below.
    expect(localStorage.getItem('composer.recentEmoji')).toBeNull();
    press('Enter');
    expect(sentTexts()).toMatchObject([{ text: '@ann1 Anton 😄' }]);
    await expect.poll(() => localStorage.getItem('composer.recentEmoji')).toBe('[{"emoji":"😄"}]');
  });

  it('sends what was typed, unless the arrow keys have marked a command, and completes one by Tab', () => {
    const botCommands = ['start', 'stats', 'stop'].map((command) => ({ command, description: '' }));
    const onSelectBotCommand = vi.fn();
    renderFooter(bridge, { chat: ann, bots: { botCommands, onSelectBotCommand } as unknown as FooterBots });
    const chosen = () => onSelectBotCommand.mock.calls.map(([{ command }]) => command);
    // Enter sends the text as typed until an arrow marks an entry. "/st" matches all three
    // commands, so ArrowDown marks start and ArrowUp marks stop. Two ArrowDowns and Tab write
    // "/stats " into the editor, which Enter then sends as text. Escape drops the mark, so "/st"
    // goes out as typed. Each row relies on the one before having emptied the editor.
    for (const [typed, ...keys] of [
      ['/sta'],
      ['/'],
      ['/st', 'ArrowDown'],
      ['/st', 'ArrowUp'],
      ['/st', 'ArrowDown', 'ArrowDown', 'Tab'],
      ['/sto', 'Tab'],
      ['/st', 'ArrowDown', 'Escape'],
    ] as const) {
      write(typed);
      for (const key of keys) press(key);
      press('Enter');
    }
    expect(chosen()).toEqual(['start', 'stop']);
    expect(sentTexts().map(({ text }) => text)).toEqual(['/sta', '/', '/stats ', '/stop ', '/st']);
  });

  it("addresses a typed command to its bot, and a command from the menu leaves the user's text", () => {
    const botCommands = [{ command: 'stats', description: 'Figures', bot_username: 'count_bot' }];
    renderFooter(bridge, { chat: group, bots: { botCommands } as unknown as FooterBots });
    // Capitals are accepted: the command is matched without regard to case and sent in the bot's
    // own spelling with its username, as "/stats@count_bot".
    write('/STATS');
    press('Enter');
    write('half a thought');
    click('Bot menu');
    fireEvent.click(screen.getByRole('option'));
    expect(sentTexts().map(({ text }) => text)).toEqual(['/stats@count_bot', '/stats@count_bot']);
    // The typed command was the draft, so the draft may go with it. The menu command was sent
    // while other text stood in the editor, so that send must leave the draft alone.
    expect(sends().map(({ preserveDraft }) => preserveDraft)).toEqual([false, true]);
    expect(editor().textContent).toBe('half a thought');
  });
});

describe('nothing follows the user', () => {
  it('keeps a text with its chat and its topic', () => {
    const { show } = renderFooter(bridge, { chat: ann });
    write('for Ann');
    show({ chat: group, draftTopicThreadId: 12, messageThreadId: 12 });
    expect(editor().textContent).toBe('');
    write('for the topic');
    show({ draftTopicThreadId: 13, messageThreadId: 13 });
    expect(editor().textContent).toBe('');
    show({ chat: ann, draftTopicThreadId: null, messageThreadId: null });
    expect(editor().textContent).toBe('for Ann');
    // The one expected entry also rules out a second call: leaving topic 12 with text in it does
    // not save that text through this method for the whole group.
    expect(bridge.telegramCalls('setChatDraftMessage')).toMatchObject([
      { chat_id: 1, draft_message: { input_message_text: { text: { text: 'for Ann' } } } },
    ]);

    show({ chat: group, draftTopicThreadId: 12, messageThreadId: 12 });
    press('Enter');
    // The topic is named in the request, and the draft is preserved, since the text belonged to
    // topic 12 and not to the chat as a whole.
    expect(sends()).toMatchObject([
      {
        preserveDraft: true,
        params: { chat_id: -5, topic_id: { _: 'messageTopicForum', forum_topic_id: 12 } },
      },
    ]);
  });

  // The edit cannot continue, because its message belongs to the old chat. Its current text is
  // therefore put on a new line after the unsent text, and the next Enter sends both as one new
  // message.
  it('but an upgraded group takes along what was being written, an edit as text', () => {
    const basic = { ...group, id: -4, type: { _: 'chatTypeBasicGroup', basic_group_id: 4 } } as Td.chat;
    const { show, edit } = renderFooter(bridge, { chat: basic });
    write('Who comes?');
    edit(message(-4, 10));
    write(' at the pier,');
    // Runs while the old chat is still shown, so the new chat finds the text already waiting under
    // its own key when it is rendered.
    act(() => forwardDraft(-4, group));
    show({ chat: group });
    write(' not at the hall');
    press('Enter');
    expect(sentTexts().map(({ text }) => text)).toEqual([
      'Who comes?\nmessage 10 at the pier, not at the hall',
    ]);
  });

  // Both messages carry chat id 1 while chat 2 is shown. If either were accepted, the send would
  // have a reply or would be an edit request, and the list would not match.
  it('neither answers nor edits a message of the chat before', () => {
    const { reply, edit } = renderFooter(bridge, { chat: bob });
    reply(message(1, 10));
    edit(message(1, 11));
    write('hi');
    press('Enter');
    expect(sends()).toMatchObject([{ params: { chat_id: 2, reply_to: null } }]);
  });

  it('keeps a recording, unsent, with its chat', async () => {
    const { recording, now } = standInForMicrophone();
    const { show } = renderFooter(bridge, { chat: ann });
    const playing = document.createElement('audio');
    const pause = vi.spyOn(playing, 'pause').mockReturnValue();
    // Makes this element the current player, so that starting a recording has something to pause.
    // Its own pause is replaced and only counted.
    takeTurn(playing);
    click('Record voice message');
    await screen.findByLabelText('Send voice message');
    expect(pause).toHaveBeenCalled();
    now.mockReturnValue(61_000);
    show({ chat: bob });
    await expect.poll(() => recording.finish.mock.calls).toHaveLength(1);
    // The query throws if nothing is found, so it is an assertion by itself: Bob's footer is idle
    // again and does not go on recording.
    screen.getByLabelText('Record voice message');

    // Leaving the chat finished the recording and filed it in Ann's tray. It is sent only by the
    // Enter below, with a duration of 61 seconds from the clock set before the switch.
    show({ chat: ann });
    await expect.poll(attached).toEqual(['Voice message']);
    expect(sends()).toEqual([]);
    press('Enter');
    await expect
      .poll(sends)
      .toMatchObject([
        { params: { chat_id: 1, input_message_content: { _: 'inputMessageVoiceNote', duration: 61 } } },
      ]);
  });

  it('keeps what was recorded until the microphone was gone, and says so', async () => {
    const { now, unplug } = standInForMicrophone();
    renderFooter(bridge, { chat: ann });
    click('Record voice message');
    await screen.findByLabelText('Send voice message');
    now.mockReturnValue(2000);
    // Ends the recording from the side of the device and not by a click. What was recorded until
    // then still goes to the tray, and the notice appears outside the editor, whose text stays
    // empty.
    await unplug();
    await screen.findByText(/microphone is disconnected/);
    await expect.poll(attached).toEqual(['Voice message']);
    expect(editor().textContent).toBe('');
  });

  it('sends a voice message before what is written after it, and has it in the draft until then', async () => {
    const { now } = standInForMicrophone();
    // Holds the voice message in preparation, which opens the gap in which the text is written and
    // Enter is pressed.
    const waveform = deferred<string>();
    vi.spyOn(microphone, 'readWaveform').mockReturnValue(waveform.promise);
    const { reply } = renderFooter(bridge, { chat: ann });
    reply(message(1, 10));
    click('Record voice message');
    await screen.findByLabelText('Send voice message');
    now.mockReturnValue(90_000);
    click('Send voice message');
    write('That was long');
    press('Enter');
    // While the waveform is pending, the saved file is already in the stored draft, so the
    // recording is not held by the pending send alone.
    await expect
      .poll(() => JSON.stringify(useComposerDraftsStore.getState().drafts['1']))
      .toContain('/pasted/voice.ogg');
    // Enter has been pressed, but the text waits behind the voice message. Sent at once, it would
    // arrive first and would also take the reply that was chosen for the recording.
    expect(sends()).toEqual([]);
    await act(async () => waveform.resolve('AA=='));
    await expect.poll(sends).toMatchObject([
      {
        params: {
          reply_to: { message_id: 10 },
          input_message_content: { _: 'inputMessageVoiceNote', duration: 90, waveform: 'AA==' },
        },
      },
      { params: { reply_to: null, input_message_content: { text: { text: 'That was long' } } } },
    ]);
  });

  it('attaches dropped files in order, by path, to the chat that they were dropped on', async () => {
    const { show } = renderFooter(bridge, { chat: ann });
    const slow = deferred<string>();
    // The second file is answered at once and the first only later, so the tray would show "b.pdf"
    // first if files were added in the order of their answers. The chat is switched meanwhile, so
    // the files must follow the draft they were dropped on, not the chat in view.
    bridge.answer('files:allowDroppedFile', (path) => (path.endsWith('a.png') ? slow.promise : path));
    drop('a.png', 'b.pdf');
    show({ chat: bob });
    await act(async () => slow.resolve('/picked/a.png'));
    expect(attached()).toEqual([]);
    show({ chat: ann });
    await expect.poll(attached).toEqual(['a.png', 'b.pdf']);
    // Dropped files that have a path are attached by that path; no copy is saved.
    expect(bridge.calls('save-pasted-file')).toEqual([]);
  });

  it('sends a picture that is no photo for Telegram as a file, and a video with its measures', async () => {
    renderFooter(bridge, { chat: ann });
    // The panorama is 22.5 times as wide as it is high, and the broken picture cannot be measured
    // at all. Both stay in the tray and go out as documents, so a failed measurement does not lose
    // the file.
    bridge.answer('media:measure', ({ path, kind }) => {
      if (path.includes('broken')) throw new Error('Not a picture');
      return kind === 'photo'
        ? { size: 5, width: 9_000, height: 400, duration: 0 }
        : { size: 5, width: 640, height: 360, duration: 8 };
    });
    drop('panorama.png', 'film.mp4', 'broken.png');
    await expect.poll(attached).toEqual(['panorama.png', 'film.mp4', 'broken.png']);
    press('Enter');
    // Three files make two requests: the video by itself and the two documents as one album, in
    // the order in which they were dropped.
    await expect.poll(() => bridge.calls('messaging:send')).toHaveLength(2);
    expect(bridge.calls('messaging:send').map(({ params }) => params)).toMatchObject([
      { input_message_content: { _: 'inputMessageVideo', width: 640, height: 360, duration: 8 } },
      {
        input_message_contents: ['/picked/panorama.png', '/picked/broken.png'].map((path) => ({
          _: 'inputMessageDocument',
          document: { path },
        })),
      },
    ]);
  });
});

it('names a file that is empty or cannot be attached, such as a folder', async () => {
  renderFooter(bridge, { chat: ann });
  // A size of 0 is what makes a file count as empty. The second drop fails earlier, because no
  // path is granted for it, and so gets the other message.
  bridge.answer('media:measure', { size: 0, width: 0, height: 0, duration: 0 });
  drop('notes.txt');
  await screen.findByText('“notes.txt” is empty.');
  bridge.answer('files:allowDroppedFile', null);
  drop('Holidays');
  await screen.findByText("“Holidays” can't be attached.");
  expect(attached()).toEqual([]);
});

describe('sending', () => {
  it("sends Telegram's draft as it stands, and a text pasted beside the editor as it is", async () => {
    const entity = { _: 'textEntity', offset: 0, length: 1, type: BOLD } as const;
    // The asterisks look like markers for bold, but only the "2" is bold. Loading or sending the
    // draft must not read them as formatting.
    const text = { text: '2 ** 3 ** 4', entities: [entity] };
    bridge.answerTelegram('getChat', {
      draft_message: { date: 1, input_message_text: { _: 'inputMessageText', text } },
    });
    renderFooter(bridge, { chat: ann });
    await expectShown('2 ** 3 ** 4');
    // Aimed at the pane and not at the editor, so the text is appended to the draft from outside.
    // Its underscores must stay characters as well.
    write(' __b__', screen.getByTestId('pane'));
    await expectShown('2 ** 3 ** 4 __b__');
    press('Enter');
    expect(sentTexts()).toMatchObject([{ text: '2 ** 3 ** 4 __b__', entities: [{ offset: 0 }] }]);
  });

  it('keeps what is typed when an older draft of the phone comes late, and what a newer one replaces, though the clock is hours slow', async () => {
    // Telegram's clock is put three hours ahead of this device. By the device's clock, the draft
    // from 60 seconds before would lie 10,740 seconds in the future and would wrongly count as
    // newer than the typing. The test passes only if both are compared in Telegram's time.
    const telegramNow = Math.floor(Date.now() / 1000) + 3 * 3600;
    const draft = (text: string, date: number) => ({
      date,
      input_message_text: { _: 'inputMessageText', text: { text, entities: [] } } as const,
    });
    bridge.answerTelegram('getOption', { _: 'optionValueInteger', value: String(telegramNow) });
    bridge.answerTelegram('getChat', { draft_message: draft('typed', telegramNow - 600) });
    renderFooter(bridge, { chat: ann });
    await expectShown('typed');
    write(' here');
    const hear = (text: string, date: number) =>
      act(() =>
        bridge.emitUpdate({
          _: 'updateChatDraftMessage',
          chat_id: ann.id,
          draft_message: draft(text, date),
        }),
      );
    hear('on the phone before', telegramNow - 60);
    expect(editor().textContent).toBe('typed here');
    hear('on the phone after', telegramNow + 60);
    await expectShown('on the phone after');
    // The replaced text is not lost: the incoming draft is a step that can be undone.
    press('z', { ctrlKey: true });
    expect(editor().textContent).toBe('typed here');
  });

  it('puts back what was refused, and only that', async () => {
    renderFooter(bridge, { chat: ann });
    // The single document goes through sendMessage and is accepted, while the album of two photos
    // is refused. "look" comes back together with the photos, and "c.pdf" must not, or it would be
    // sent twice.
    bridge.answer('messaging:send', ({ method }) =>
      method === 'sendMessage' ? SENT : refusal('CHAT_SEND_PHOTOS_FORBIDDEN'),
    );
    drop('a.png', 'b.png', 'c.pdf');
    await expect.poll(attached).toHaveLength(3);
    write('look');
    press('Enter');
    await screen.findByText("Sending photos isn't allowed in this group.");
    await expectShown('look');
    await expect.poll(attached).toEqual(['a.png', 'b.png']);
  });

  it('keeps a refused text beside a newer one until the user puts it back, and says so elsewhere', async () => {
    const { show } = renderFooter(bridge, { chat: ann });
    const answer = hold('messaging:send');
    write('for Ann');
    press('Enter');
    write('newer');
    show({ chat: bob });
    // The refusal arrives while Bob is shown, so the notice names the chat it belongs to, and
    // Bob's editor stays untouched.
    await answer(refusal('NO'));
    await screen.findByText('Not sent to Ann');
    expect(editor().textContent).toBe('');
    show({ chat: ann });
    expect(editor().textContent).toBe('newer');
    fireEvent.click(screen.getByText('for Ann'));
    // The refused text is put before the newer one, in the order in which they were written, and
    // the notice then goes.
    await expectShown('for Ann\nnewer');
    expect(screen.queryByText('Not sent')).toBeNull();
  });

  it('takes a newer draft from the phone over one that was stored here in an earlier run', async () => {
    const now = Math.floor(Date.now() / 1000);
    const textOf = (text: string) => ({ _: 'formattedText', text, entities: [] });
    // The stored draft keeps its times in milliseconds, while Telegram's drafts are dated in
    // seconds. The stored text was last changed 600 seconds ago and Telegram's draft is dated now,
    // so Telegram's wins.
    const [changedAt, savedAt] = [(now - 600) * 1000, (now - 600) * 1000];
    const telegram = { content: textOf('oldest'), reply: null, date: (now - 700) * 1000 };
    const words = { content: textOf('older'), reply: null, changedAt, savedAt, telegram };
    const details = { runId: 'earlier', words };
    useComposerDraftsStore.getState().setDraft('1', { text: 'older', attachments: [], details });
    bridge.answerTelegram('getOption', { _: 'optionValueInteger', value: String(now) });
    const input_message_text = { _: 'inputMessageText', text: { text: 'newer', entities: [] } } as const;
    bridge.answerTelegram('getChat', { draft_message: { date: now, input_message_text } });
    renderFooter(bridge, { chat: ann });
    await expectShown('newer');
  });

  it.each([
    ['drops a text from before a crash that was sent after all', 'device', 1, ''],
    ['drops it also if only Telegram still has it', 'Telegram', 1, ''],
    ['keeps a text that was typed again after it was sent', 'device', -60, 'on my way'],
  ])('%s', async (_case, holder, secondsLater, shown) => {
    const now = Math.floor(Date.now() / 1000);
    // With 1, the sent message is later than the draft and has the same text, so the draft is a
    // leftover and is dropped. With -60, the message is a minute older than the draft, so the text
    // was typed again and stays.
    const date = now + secondsLater;
    const sent = message(1, 10, {
      is_outgoing: true,
      date,
      content: { _: 'messageText', text: { text: 'on my way' } },
    });
    bridge.answerTelegram('getChatHistory', { messages: [sent] });
    bridge.answerTelegram('getOption', { _: 'optionValueInteger', value: String(now) });
    const text = { text: 'on my way' };
    const draft_message = { date: now, input_message_text: { _: 'inputMessageText', text } } as const;
    if (holder === 'device') useComposerDraftsStore.getState().setText('1', text.text);
    renderFooter(bridge, { chat: holder === 'device' ? ann : privateChat(1, { draft_message }) });
    // The decision rests on the chat history, so the text is judged only after the history has
    // been requested.
    await expect.poll(() => bridge.telegramCalls('getChatHistory')).toHaveLength(1);
    await expectShown(shown);
  });

  it('clears only the reply that it has sent', async () => {
    const { reply } = renderFooter(bridge, { chat: ann });
    reply(message(1, 10));
    const answer = hold('messaging:send');
    write('one');
    press('Enter');
    reply(message(1, 11));
    // The answer to the first send arrives when message 11 has already been chosen. Clearing
    // whatever reply is set at that moment would lose it, so only the reply that was sent may go.
    await answer(SENT);
    screen.getByText('message 11');

    write('two');
    press('Enter');
    await expect.poll(() => screen.queryByText('message 11')).toBeNull();
    expect(sends().map(({ params }) => params.reply_to)).toMatchObject([
      { message_id: 10 },
      { message_id: 11 },
    ]);
  });

  it('copies a pasted picture only if it is no file yet, and drops stored files that are unreadable or forbidden', async () => {
    standAs({ _: 'chatMemberStatusMember' });
    bridge.answer('files:isAllowed', (path) => path !== '/gone.pdf');
    bridge.answer('save-pasted-file', '/copies/1');
    const stored = ['/kept.pdf', '/gone.pdf', '/photo.png'].map(attachmentFromPath);
    useComposerDraftsStore.getState().updateAttachments('-5', () => stored);
    const { show } = renderFooter(bridge, { chat: group });
    await screen.findByText("Sending photos isn't allowed in this group.");
    // The second file fails the check for access, and the photo is not permitted to this member.
    // Both leave the stored draft itself and not just the tray.
    await expect.poll(() => useComposerDraftsStore.getState().drafts['-5']?.attachments).toEqual([stored[0]]);

    show({ chat: ann });
    const paste = (name: string) => {
      const files = [new File(['bytes'], name, { type: 'image/png' })];
      // The clipboard offers the name as text next to the file. Media comes first, so the text is
      // ignored and the editor is still empty at the end.
      fireEvent.paste(editor(), { clipboardData: { files, items: [], getData: () => name } });
      return screen.findByLabelText(`Preview ${name}`);
    };
    await paste('copied file');
    expect(bridge.calls('save-pasted-file')).toHaveLength(0);
    // From here on no path is granted, so the bytes of the next picture have to be saved as a copy
    // before it can be attached.
    bridge.answer('files:allowDroppedFile', null);
    await paste('shot');
    expect(bridge.calls('save-pasted-file')).toHaveLength(1);
    expect(editor().textContent).toBe('');
  });

  it("shows the failures of this chat's messages only", () => {
    renderFooter(bridge, { chat: ann });
    for (const chat_id of [1, 2]) {
      bridge.emitUpdate({
        _: 'updateMessageSendFailed',
        message: { chat_id, id: 3 },
        error: { message: `in ${chat_id}` },
      });
    }
    // The query also throws if there are two matches, so this proves that the failure in chat 2 is
    // not shown.
    expect(screen.getByTitle('Dismiss').textContent).toBe('in 1');
  });
});

describe('editing', () => {
  const caption: Sample<Td.formattedText> = {
    text: 'old',
    entities: [{ _: 'textEntity', offset: 0, length: 1, type: { _: 'textEntityTypeBold' } }],
  };
  const gif = message(1, 10, { content: { _: 'messageAnimation', caption } });
  // On a busy machine, two presses in a row might not be a double press.
  beforeEach(() => void vi.spyOn(Date, 'now').mockReturnValue(Date.now()));

  it('starts from the formatted caption, survives a refusal, and brings back the unsent text', async () => {
    const { edit } = renderFooter(bridge, { chat: ann });
    write('unsent');
    edit(gif);
    write('er');
    bridge.fail('messaging:edit', 'MESSAGE_EDIT_TIME_EXPIRED');
    press('Enter');
    await screen.findByText('This message is too old to be edited.');

    expect(editor().textContent).toBe('older');

    const answer = hold('messaging:edit');
    press('Enter');
    // Falls within the double press, so it neither repeats the edit nor sends the unsent text that
    // is back in the editor. The two edit requests counted below are the failed one and the held
    // one.
    press('Enter');
    expect(editor().textContent).toBe('unsent');
    write(' text');
    await answer(SENT);
    expect(editor().textContent).toBe('unsent text');
    const request = {
      method: 'editMessageCaption',
      preserveDraft: true,
      params: { caption: { ...caption, text: 'older' } },
    };
    expect(bridge.calls('messaging:edit')).toMatchObject([request, request]);
    expect(sends()).toEqual([]);
  });

  it('sends the unsent text soon after an edit, but not by a double press or a held key', () => {
    const { edit } = renderFooter(bridge, { chat: ann });
    write('unsent');
    edit(gif);
    write('er');
    press('Enter');
    press('Enter');
    // Moves the frozen clock 400 milliseconds on, past the double press. The repeated key is still
    // ignored because it is held down, and only a fresh press sends.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 400);
    press('Enter', { repeat: true });
    expect(sends()).toEqual([]);
    press('Enter');
    expect(sentTexts()).toMatchObject([{ text: 'unsent' }]);
  });

  it('ends without a question or a request when nothing has changed', () => {
    const entity = (name: string, offset: number, length: number) =>
      ({ _: 'textEntity', offset, length, type: { _: `textEntityType${name}` } }) as Td.textEntity;
    // The address covers characters 0 to 8 and is bold and italic at once, the italic runs over
    // all 14 characters, and the tag starts at 10. Such overlaps have to survive the way through
    // the editor, or an untouched message would count as changed.
    const entities = [
      entity('Url', 0, 9),
      entity('Italic', 0, 14),
      entity('Bold', 0, 9),
      entity('Hashtag', 10, 4),
    ];
    const content = { _: 'messageText', text: { text: 'a.example #tag', entities } } as const;
    const { edit } = renderFooter(bridge, { chat: ann });
    write('unsent');
    // Typing and undoing leaves the message as it was. Both ways to end must then close the edit
    // without asking and without a request.
    for (const end of [() => click('Cancel editing'), () => press('Enter')]) {
      edit(message(1, 10, { content }));
      write('!');
      press('z', { ctrlKey: true });
      end();
      expect(editor().textContent).toBe('unsent');
      expect(screen.queryByRole('dialog')).toBeNull();
    }
    // The clock has not moved since the Enter that ended the edit, so this is a double press and
    // must not send the unsent text.
    press('Enter');
    expect([bridge.calls('messaging:edit'), sends()]).toEqual([[], []]);
  });

  it('keeps a refused edit beside what is written since, and shows the unsent text for a reply', async () => {
    const { edit, reply } = renderFooter(bridge, { chat: ann });
    const answer = hold('messaging:edit');
    edit(gif);
    write('er');
    press('Enter');
    write('next');
    // The editor already holds newer text, so the refused edit is set aside and offered instead of
    // replacing it.
    await answer(refusal('MESSAGE_EDIT_TIME_EXPIRED'));
    expect(editor().textContent).toBe('next');
    fireEvent.click(screen.getByText('Unfinished edit'));
    expect(editor().textContent).toBe('older');
    // A reply needs a new message, so the edit is put aside again and the unsent text returns; the
    // offer to resume the edit is back too.
    reply(message(1, 11));
    expect(editor().textContent).toBe('next');
    screen.getByText('Unfinished edit');
  });

  it.each([
    ['keeps a preview as it was chosen', 'see a.example', 'a.example'],
    ['gives up the preview of an address that is no longer there', 'see b.example', ''],
  ])('%s', async (_case, text, url) => {
    const { edit } = renderFooter(bridge, { chat: ann });
    const link_preview_options = {
      _: 'linkPreviewOptions',
      url: 'a.example',
      show_above_text: true,
    } as const;
    edit(
      message(1, 10, {
        content: { _: 'messageText', text: { text: 'a.example', entities: [] }, link_preview_options },
      }),
    );
    // Selects the whole text, so that the next write replaces it. The chosen address is kept only
    // while it still occurs in the new text; the position above the text is kept in both cases.
    press('a', { ctrlKey: true });
    write(text);
    press('Enter');
    const kept = { ...link_preview_options, url };
    await expect
      .poll(() => bridge.calls('messaging:edit'))
      .toMatchObject([{ params: { input_message_content: { link_preview_options: kept } } }]);
  });

  it('sends no new message and takes no files, and a cancellation loses nothing', async () => {
    const { edit } = renderFooter(bridge, { chat: ann });
    write('unsent');
    drop('a.png');
    await expect.poll(attached).toEqual(['a.png']);
    edit(message(1, 10));
    drop('b.png');
    write(' changed');
    click('Cancel editing');
    click('Discard');
    expect([editor().textContent, attached(), sends()]).toEqual(['unsent', ['a.png'], []]);
    // The one call is for "a.png". The file dropped during the edit is turned away before access
    // to it is even requested.
    expect(bridge.calls('files:allowDroppedFile')).toHaveLength(1);
  });
});

describe('slow mode', () => {
  async function renderSlowGroup(status: Sample<Td.ChatMemberStatus>) {
    // The fake clock has to be in place before the time of the stored answer is computed, so that
    // both run on the same clock. The answer is 25 seconds old and spoke of 100 seconds, which
    // leaves 75, shown as 01:15.
    vi.useFakeTimers();
    standAs(status);
    const rawJson = JSON.stringify({ slow_mode_delay_expires_in: 100 });
    bridge.answer('td:getSupergroupFullInfo', {
      slowModeDelay: 300,
      rawJson,
      updatedAt: Date.now() - 25_000,
    });
    renderFooter(bridge, { chat: group });
    await pass(0);
    write('hi');
    press('Enter');
  }
  // Advances the clock and lets pending promises settle on the way. With 0 no time passes, but
  // answers from the bridge still arrive.
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  it('holds a member for what is left of the stored wait, and again after a send', async () => {
    await renderSlowGroup({ _: 'chatMemberStatusMember' });
    screen.getByText('Slow Mode is active. You can send your next message in 01:15.');
    expect(sends()).toEqual([]);
    await pass(75_000);
    press('Enter');
    await pass(0);
    expect(sends()).toHaveLength(1);
    // After a send, the full delay of 300 seconds starts anew.
    screen.getByText('05:00');
  });

  it('does not hold an administrator', async () => {
    await renderSlowGroup({ _: 'chatMemberStatusAdministrator' });
    await pass(0);
    expect(sends()).toHaveLength(1);
    screen.getByLabelText('Record voice message');
  });
});

describe('the footer', () => {
  const channel = supergroup(-6, true);
  // Reduces the footer to one comparable value: "composer" if there is a text field, otherwise all
  // the text in the pane.
  const shown = () => (screen.queryByRole('textbox') ? 'composer' : screen.getByTestId('pane').textContent);

  // A status of null stands for a standing that is not known. A group then still offers the
  // composer, while a channel shows nothing until the right to post is certain.
  it.each<[Td.chat, Sample<Td.ChatMemberStatus> | null, unknown]>([
    [group, { _: 'chatMemberStatusLeft' }, 'Join Group'],
    [group, null, 'composer'],
    [group, { _: 'chatMemberStatusRestricted', is_member: true }, "You can't send messages in this group"],
    [channel, { _: 'chatMemberStatusLeft' }, 'Join Channel'],
    [channel, null, ''],
    [channel, { _: 'chatMemberStatusAdministrator', rights: { can_post_messages: false } }, 'Mute'],
    [channel, { _: 'chatMemberStatusAdministrator', rights: { can_post_messages: true } }, 'composer'],
    [
      privateChat(3, { block_list: { _: 'blockListMain' } }),
      null,
      expect.stringContaining('This user is blocked'),
    ],
  ])('offers what the standing allows (%#)', async (chat, status, expected) => {
    standAs(status);
    await act(async () => renderFooter(bridge, { chat }));
    expect(shown()).toEqual(expected);
  });

  it('speaks of what was written in a deleted topic only if there is something', () => {
    renderFooter(bridge, { chat: ann, isTopicDeleted: true });
    // The exact comparison shows that nothing is said about unsent text while there is none.
    expect(screen.getByRole('status').textContent).toBe('This topic was deleted.');
    write('half a sentence');
    expect(screen.getByRole('status').textContent).toContain('What you have written stays here');
  });

  it('does not carry the right to post into the next channel', async () => {
    standAs({ _: 'chatMemberStatusCreator' });
    const { show } = renderFooter(bridge, { chat: channel });
    await expect.poll(shown).toBe('composer');
    // The standing in the second channel cannot be loaded. If that of the first were reused, the
    // composer would show here.
    bridge.fail('td:getSupergroup', 'UNAVAILABLE');
    show({ chat: supergroup(-7, true) });
    expect(shown()).toBe('');
  });

  it('takes a request to join that was sent for no failure', async () => {
    standAs({ _: 'chatMemberStatusLeft' });
    // Telegram reports a request that awaits approval as an error. It has to appear as a status,
    // not as an alert.
    bridge.answerTelegram('joinChat', { error: 'INVITE_REQUEST_SENT' });
    renderFooter(bridge, { chat: group });
    fireEvent.click(await screen.findByText('Join Group'));
    expect((await screen.findByRole('status')).textContent).toContain('request to join was sent');
    expect(screen.queryByRole('alert')).toBeNull();
  });

  it('keeps a text in view that can no longer be sent', async () => {
    standAs({ _: 'chatMemberStatusMember' });
    renderFooter(bridge, { chat: group });
    write('half a sentence');
    standAs({ _: 'chatMemberStatusBanned' });
    // The event names the supergroup by its positive id and makes the footer ask for the standing
    // again. The editor stays beside the join button and can still be typed in, but Enter no
    // longer sends.
    bridge.emit('td:changed', { supergroupsChanged: [String(-group.id)] });
    await screen.findByRole('button', { name: 'Join Group' });
    write(', and the rest');
    press('Enter');
    expect([editor().textContent, sends()]).toEqual(['half a sentence, and the rest', []]);
  });

  it('tells why a join failed, moves on once the user is a member, and undoes a refused mute', async () => {
    standAs({ _: 'chatMemberStatusLeft' });
    bridge.answerTelegram('joinChat', { error: 'CHANNELS_TOO_MUCH' });
    renderFooter(bridge, { chat: channel });
    fireEvent.click(await screen.findByText('Join Channel'));
    expect((await screen.findByRole('alert')).textContent).toBe('CHANNELS_TOO_MUCH');

    standAs({ _: 'chatMemberStatusMember' });
    bridge.emit('td:changed', { supergroupsChanged: ['6'] });
    fireEvent.click(await screen.findByText('Mute'));
    // The label changes at once, before the request is answered, and goes back when the request is
    // refused.
    expect(shown()).toBe('Unmute');
    await expect.poll(shown).toBe('Mute');
  });
});
