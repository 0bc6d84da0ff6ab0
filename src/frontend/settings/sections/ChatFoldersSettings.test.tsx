/*
 * Exercises the folder settings against a scripted bridge: the list comes from `td:listFolders`,
 * and the details of each folder from separate `getChatFolder` answers. The first test looks at
 * the rows, the others open the editor from a row. Several tests change the scripted answer
 * halfway, to play a change made on another device or a read that succeeds at the second attempt.
 */
import { screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it } from 'vitest';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { ChatFoldersSettings } from './ChatFoldersSettings';

const bridge = scriptBridge();

/**
 * Anchors the name at the start only, because the button's text may go on with a count, as in
 * "Work 2". The name goes into the pattern unescaped, so it must hold no special characters.
 * Without a coloured element `dot` is undefined, which `toEqual` treats as absent.
 */
function row(name: string) {
  const button = screen.getByRole('button', { name: new RegExp(`^${name}`) });
  const dot = button.querySelector<HTMLElement>('[style*="background"]');
  return { text: button.textContent.trim(), dot: dot?.style.background };
}

it("shows each folder's own colour and count, and neither for one that cannot be read", async () => {
  // The position in this array is the folder id. "Unreadable" has id 2, finds no entry and so gets
  // the error answer below.
  const folders = [
    { color_id: 1, included_chat_ids: [7, 8] },
    { color_id: -1, included_chat_ids: [7] },
  ];
  bridge.answer('td:listFolders', {
    items: ['Work', 'Plain', 'Unreadable'].map((title, folderId) => ({ title, folderId })),
  });
  bridge.answerTelegram('getChatFolder', ({ chat_folder_id }) => folders[chat_folder_id!] ?? { error: 'No' });
  renderInPage(<ChatFoldersSettings />);
  // `color_id` 1 selects '#22c55e', which the DOM reports as rgb(34, 197, 94).
  await waitFor(() => expect(row('Work')).toEqual({ text: 'Work 2', dot: 'rgb(34, 197, 94)' }));
  await waitFor(() => expect(row('Plain')).toEqual({ text: 'Plain 1' }));
  expect(row('Unreadable')).toEqual({ text: 'Unreadable' });

  // The handler looks the folder up at each call, so the reread that the event sets off finds the
  // emptied folder. Its count of 0 must vanish and not be shown as "0".
  folders[1] = { color_id: -1, included_chat_ids: [] };
  bridge.emit('td:changed', { foldersChanged: true });
  await waitFor(() => expect(row('Plain')).toEqual({ text: 'Plain' }));
});

it('says that a folder could not be read, and reads it again', async () => {
  bridge.answer('td:listFolders', { items: [{ title: 'Work', folderId: 3 }] });
  bridge.answerTelegram('getChatFolder', { error: 'Timeout' });
  renderInPage(<ChatFoldersSettings />);
  await userEvent.click(await screen.findByRole('button', { name: /^Work/ }));
  const retry = await screen.findByRole('button', { name: 'Try again' });
  // The answer has to be replaced before the click, as the click starts the second read.
  bridge.answerTelegram('getChatFolder', { name: { text: { text: 'Work' } }, included_chat_ids: [7] });
  await userEvent.click(retry);
  expect(await screen.findByLabelText('Folder name')).toHaveProperty('value', 'Work');
});

it('keeps the chats that another device adds while the folder is being edited', async () => {
  const folder = { name: { text: { text: 'Work' } }, pinned_chat_ids: [], included_chat_ids: [7, 9] };
  bridge.answer('td:listFolders', { items: [{ title: 'Work', folderId: 3 }] });
  // Hands out a copy, so that the later change to `folder` cannot reach the object the editor
  // already holds.
  bridge.answerTelegram('getChatFolder', () => ({ ...folder }));
  bridge.answerTelegram('editChatFolder', { _: 'chatFolderInfo' });
  renderInPage(<ChatFoldersSettings />);
  await userEvent.click(await screen.findByRole('button', { name: /^Work/ }));
  await userEvent.type(await screen.findByDisplayValue('Work'), 'shop');
  // Elsewhere chat 8 was added and chat 9 removed. As the user has edited only the name, saving
  // must neither lose 8 nor bring back 9.
  folder.included_chat_ids = [7, 8];
  await userEvent.click(screen.getByRole('button', { name: 'Save Changes' }));
  await waitFor(() =>
    expect(bridge.telegramCalls('editChatFolder')).toMatchObject([
      { folder: { name: { text: { text: 'Workshop' } }, included_chat_ids: [7, 8] } },
    ]),
  );
});

it('keeps a name that is typed while the folder is being read', async () => {
  const answered = deferred();
  const folder = { name: { text: { text: 'Work' } }, included_chat_ids: [7, 8] };
  bridge.answer('td:listFolders', { items: [{ title: 'Work', folderId: 3 }] });
  // Holds the answer back until `resolve`, so that "Sh" is typed before the folder's stored name
  // is known.
  bridge.answerTelegram('getChatFolder', () => answered.promise.then(() => folder));
  renderInPage(<ChatFoldersSettings />);
  await userEvent.click(await screen.findByRole('button', { name: /^Work/ }));
  await userEvent.type(await screen.findByLabelText('Folder name'), 'Sh');
  answered.resolve();
  // The two chats on screen prove that the folder has arrived; only then does typing go on, and
  // "Work" must not have replaced "Sh".
  await screen.findByText('2 selected');
  await userEvent.type(screen.getByLabelText('Folder name'), 'op');
  expect(screen.getByLabelText('Folder name')).toHaveProperty('value', 'Shop');
});
