import type * as Td from 'tdlib-types';

export const FOLDER_NAME_MAX_LENGTH = 12;

/** As Telegram counts them: most emoji are one character, though two units of a string. */
export const countCharacters = (text: string) => [...text].length;

export type ChoiceMode = 'include' | 'exclude';

/** The chat types that a folder can include or exclude, each with its flag in Telegram's folder. */
export const folderChatTypeOptions = [
  { mode: 'include', key: 'contacts', label: 'Contacts', tint: 'blue', flag: 'include_contacts' },
  { mode: 'include', key: 'non-contacts', label: 'Non-Contacts', tint: 'blue', flag: 'include_non_contacts' },
  { mode: 'include', key: 'groups', label: 'Groups', tint: 'green', flag: 'include_groups' },
  { mode: 'include', key: 'channels', label: 'Channels', tint: 'orange', flag: 'include_channels' },
  { mode: 'include', key: 'bots', label: 'Bots', tint: 'pink', flag: 'include_bots' },
  { mode: 'exclude', key: 'muted', label: 'Muted', tint: 'red', flag: 'exclude_muted' },
  { mode: 'exclude', key: 'read', label: 'Read', tint: 'blue', flag: 'exclude_read' },
  { mode: 'exclude', key: 'archived', label: 'Archived', tint: 'blue', flag: 'exclude_archived' },
] as const;

export type FolderChatType = (typeof folderChatTypeOptions)[number]['key'];

/** What a folder includes, or what it excludes. */
export interface FolderChoice {
  types: readonly FolderChatType[];
  chatIds: readonly number[];
}

export interface FolderForm extends Record<ChoiceMode, FolderChoice> {
  name: string;
}

export const choiceSize = ({ types, chatIds }: FolderChoice) => types.length + chatIds.length;

/** The form for a folder, or an empty form. Telegram lists pinned chats separately from the included ones. */
export function formOfFolder(folder?: Td.chatFolder | null): FolderForm {
  const typesOf = (mode: ChoiceMode) =>
    folderChatTypeOptions
      .filter((option) => option.mode === mode && folder?.[option.flag])
      .map(({ key }) => key);
  return {
    name: folder?.name.text.text ?? '',
    include: {
      types: typesOf('include'),
      chatIds: [...new Set([...(folder?.pinned_chat_ids ?? []), ...(folder?.included_chat_ids ?? [])])],
    },
    exclude: { types: typesOf('exclude'), chatIds: folder?.excluded_chat_ids ?? [] },
  };
}

/** Replaces one side's choice. A chat cannot be on both sides, so it is removed from the other one. */
export function withChoice(form: FolderForm, mode: ChoiceMode, choice: FolderChoice): FolderForm {
  const other = mode === 'include' ? 'exclude' : 'include';
  const chatIds = form[other].chatIds.filter((chatId) => !choice.chatIds.includes(chatId));
  return { ...form, [mode]: choice, [other]: { ...form[other], chatIds } };
}

export function checkFolderForm(form: FolderForm): { name?: string; form?: string } | null {
  if (!form.name.trim()) return { name: 'Folder name is required' };
  if (countCharacters(form.name.trim()) > FOLDER_NAME_MAX_LENGTH)
    return { name: 'Folder name must be 12 characters or less' };
  if (choiceSize(form.include) === 0) return { form: 'Please choose at least one chat for this folder' };
  return null;
}

/** The folder to send. Telegram replaces it as a whole, so values that the form does not show are kept. */
export function folderOfForm(form: FolderForm, read?: Td.chatFolder | null): Td.chatFolder$Input {
  const name = form.name.trim();
  const types = [...form.include.types, ...form.exclude.types];
  const pinned = read?.pinned_chat_ids.filter((chatId) => form.include.chatIds.includes(chatId)) ?? [];
  return {
    _: 'chatFolder',
    name:
      read?.name.text.text === name
        ? read.name
        : {
            _: 'chatFolderName',
            text: { _: 'formattedText', text: name, entities: [] },
            animate_custom_emoji: false,
          },
    ...(read?.icon && { icon: read.icon }),
    color_id: read?.color_id ?? -1,
    is_shareable: read?.is_shareable ?? false,
    pinned_chat_ids: pinned,
    included_chat_ids: form.include.chatIds.filter((chatId) => !pinned.includes(chatId)),
    excluded_chat_ids: form.exclude.chatIds,
    ...Object.fromEntries(folderChatTypeOptions.map(({ key, flag }) => [flag, types.includes(key)])),
  };
}

export function chatTagsFor({ type, is_marked_as_unread }: Td.chat): string[] {
  const tags = is_marked_as_unread ? ['Unread'] : [];
  if (type._ === 'chatTypePrivate') tags.push('Personal');
  else if (type._ === 'chatTypeSupergroup' && type.is_channel) tags.push('Channel');
  else if (type._ !== 'chatTypeSecret') tags.push('Group');
  return tags;
}

export const CHOICE_DESCRIPTIONS: Record<ChoiceMode, string> = {
  include: 'Choose chats or types of chats that will appear in this folder.',
  exclude: 'Choose chats or types of chats that will not appear in this folder.',
};
