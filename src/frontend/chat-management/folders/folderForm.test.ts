/*
 * Checks the conversion between a Telegram folder and the form that edits it, in both directions,
 * as well as the form's validation. Two fixtures feed the tests: an empty folder that single cases
 * extend by one or two fields, and a filled one that is turned into a form, changed and turned
 * back. Passing the filled folder as the second argument too lets the tests see which values come
 * from it instead of from the form.
 */
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { checkFolderForm, folderOfForm, formOfFolder, withChoice } from './folderForm';

const plain: Td.chatFolder = {
  _: 'chatFolder',
  name: {
    _: 'chatFolderName',
    text: { _: 'formattedText', text: 'Work', entities: [] },
    animate_custom_emoji: false,
  },
  icon: { _: 'chatFolderIcon', name: 'Crown' },
  color_id: 0,
  is_shareable: false,
  pinned_chat_ids: [],
  included_chat_ids: [],
  excluded_chat_ids: [],
  include_contacts: false,
  include_non_contacts: false,
  include_groups: false,
  include_channels: false,
  include_bots: false,
  exclude_muted: false,
  exclude_read: false,
  exclude_archived: false,
};
/**
 * Its values differ from the ones a new folder gets, such as colour 3 instead of -1, so a field
 * lost on the way back shows up.
 */
const read: Td.chatFolder = {
  ...plain,
  name: { ...plain.name, animate_custom_emoji: true },
  color_id: 3,
  pinned_chat_ids: [1, 2],
  included_chat_ids: [3],
  excluded_chat_ids: [4],
  include_bots: true,
  exclude_read: true,
};

it('sends an untouched folder back as it was read, and a new name as plain text', () => {
  // The form joins pins and included chats into [1, 2, 3]; the way back splits them into [1, 2]
  // and [3] again by looking at the pins that were read.
  expect(folderOfForm(formOfFolder(read), read)).toEqual(read);
  expect(folderOfForm({ ...formOfFolder(read), name: ' Play ' }, read)).toMatchObject({
    name: { text: { text: 'Play' }, animate_custom_emoji: false },
    icon: { name: 'Crown' },
  });
});

it('takes an excluded chat out of the pins and of the included chats', () => {
  // Excluding 2 and 3 cuts the included chats from [1, 2, 3] to [1], and the new choice replaces
  // the old exclusion of 4.
  const form = withChoice(formOfFolder(read), 'exclude', { types: [], chatIds: [2, 3] });
  expect(folderOfForm(form, read)).toMatchObject({
    pinned_chat_ids: [1],
    included_chat_ids: [],
    excluded_chat_ids: [2, 3],
  });
});

it('counts pinned chats as chosen, but not exclusions', () => {
  expect(checkFolderForm(formOfFolder({ ...plain, pinned_chat_ids: [1] }))).toBeNull();
  // The exclude side holds two entries here, yet only the size of the include side is checked.
  expect(checkFolderForm(formOfFolder({ ...plain, excluded_chat_ids: [1], exclude_muted: true }))).toEqual({
    form: 'Please choose at least one chat for this folder',
  });
});

it('takes a name of twelve characters, though some of them are two units of a string', () => {
  const form = formOfFolder({ ...plain, included_chat_ids: [1] });
  // Twelve of these emoji have a string length of 24, so a check by length would reject them. The
  // included chat keeps the other rule from failing first.
  expect(checkFolderForm({ ...form, name: '🌻'.repeat(12) })).toBeNull();
  expect(checkFolderForm({ ...form, name: '🌻'.repeat(13) })).toHaveProperty('name');
});
