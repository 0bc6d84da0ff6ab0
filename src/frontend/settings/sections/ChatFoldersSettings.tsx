/*
 * Lists the chat folders and opens an editor for an existing or a new one. The names come from the
 * shared folder list, while each row reads its own folder for the count, link sign and colour.
 * After the editor creates or changes a folder, the list is loaded again.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { FolderEditor } from '../../chat-management/folders';
import { Add, Folder, Link, Message } from '../../foundation/icons';
import { useFollow } from '../../foundation/kit';
import { logFailureAs, logged } from '../../foundation/observability';
import type { ChatFolderRecord } from '../../foundation/stores';
import { SettingsCard, SettingsRow } from '../../foundation/ui';
import { invokeGetChatFolder, onProjectionChange, useChatFolders } from '../../telegram/data';
import { usePremiumLimit, usePremiumPromptStore } from '../../telegram/preferences';
import styles from './common/sections.module.css';

/** By Telegram's `color_id`. */
const FOLDER_COLORS = ['#3b82f6', '#22c55e', '#a855f7', '#f59e0b', '#ec4899', '#06b6d4', '#84cc16'];

/**
 * A negative id means no colour. An id beyond the list falls back to the first entry: 7 gives
 * '#3b82f6'.
 */
const folderColor = ({ color_id }: Td.chatFolder) =>
  color_id < 0 ? undefined : (FOLDER_COLORS[color_id] ?? FOLDER_COLORS[0]);

export function ChatFoldersSettings() {
  const { folders, reloadFolders } = useChatFolders();
  const { max } = usePremiumLimit('folders');
  // Null means that the editor is closed. The render compares with null and not by truthiness, so
  // a folder with id 0 can be opened as well.
  const [editing, setEditing] = useState<number | 'new' | null>(null);
  const reload = () => void reloadFolders().catch(logFailureAs('ChatFoldersSettings: reload failed'));
  // At the limit the premium prompt takes the place of the editor: with a `max` of 10, the tenth
  // folder can still be created, but the eleventh cannot.
  const create = () =>
    folders.size >= max ? usePremiumPromptStore.getState().show('folders') : setEditing('new');

  return (
    <>
      <div className={styles.hero}>
        <Folder size={56} className={styles.accent} />
        Create folders for different groups of chats and quickly switch between them.
      </div>
      <SettingsCard title="Folders" footnote="Click a folder to edit it.">
        <SettingsRow icon={<Message />} label="All Chats" />
        {[...folders].map(([id, folder]) => (
          <FolderRow key={id} id={id} listed={folder} onClick={() => setEditing(id)} />
        ))}
        <SettingsRow icon={<Add />} label="Create Folder" chevron={false} onClick={create} />
      </SettingsCard>
      {editing !== null && (
        <FolderEditor
          folderId={editing === 'new' ? null : editing}
          onCreated={reload}
          onEdited={reload}
          onClose={() => setEditing(null)}
        />
      )}
    </>
  );
}

/**
 * The list contains only a folder's name; its colour, link and chats appear once Telegram has returned them.
 */
function FolderRow({ id, listed, onClick }: { id: number; listed: ChatFolderRecord; onClick(): void }) {
  // Every row follows the same folder change event, so one change makes all rows read their
  // folders again. A failed read is logged here, and the row keeps working with its listed name.
  const { value: whole } = useFollow(id, {
    subscribe: ({ refresh }) => onProjectionChange({ foldersChanged: true }, refresh),
    read: () => logged('ChatFoldersSettings: getChatFolder failed', () => invokeGetChatFolder(id)),
  });
  // Before the first successful read there is no `whole`, and colour, link and count are left out.
  // An empty folder also shows no count, because `||` turns 0 into undefined.
  const color = whole && folderColor(whole);
  return (
    <SettingsRow
      icon={<Folder />}
      label={listed.name?.text?.text ?? 'Folder'}
      value={whole?.included_chat_ids?.length || undefined}
      onClick={onClick}
    >
      {whole?.is_shareable && <Link size={16} />}
      {color && <span className={styles.dot} style={{ background: color }} />}
    </SettingsRow>
  );
}
