import { useState } from 'react';
import { FolderEditorDialog } from '../../chat-management/folders';
import { Add, Folder, Link, Message } from '../../foundation/icons';
import { useFollow } from '../../foundation/kit';
import type { ChatFolderRecord } from '../../foundation/stores';
import { SettingsCard, SettingsRow } from '../../foundation/ui';
import { invokeGetChatFolder, useChatFolders } from '../../telegram/data';
import { usePremiumLimit, usePremiumPromptStore } from '../../telegram/preferences';
import { logFailure, logged } from './common/reading';
import styles from './common/sections.module.css';

/** By Telegram's `color_id`. */
const FOLDER_COLORS = ['#3b82f6', '#22c55e', '#a855f7', '#f59e0b', '#ec4899', '#06b6d4', '#84cc16'];

const folderColor = ({ color_id = -1 }: ChatFolderRecord) =>
  color_id < 0 ? undefined : (FOLDER_COLORS[color_id] ?? FOLDER_COLORS[0]);

export function ChatFoldersSettings() {
  const { folders, reloadFolders } = useChatFolders();
  const { max } = usePremiumLimit('folders');
  const [editing, setEditing] = useState<number | 'new' | null>(null);
  const folderId = typeof editing === 'number' ? editing : null;
  const edited = useFollow(folderId, {
    read: () => logged('ChatFoldersSettings: getChatFolder failed', invokeGetChatFolder(Number(folderId))),
  });
  const reload = () =>
    void reloadFolders().catch((error) => logFailure('ChatFoldersSettings: reload failed', error));
  const create = () =>
    folders.size >= max ? usePremiumPromptStore.getState().show('folders') : setEditing('new');

  return (
    <>
      <div className={styles.hero}>
        <Folder size={56} className={styles.accent} />
        Create folders for different groups of chats and quickly switch between them.
      </div>
      <SettingsCard title="Folders" footnote="Click a folder to edit it.">
        <SettingsRow icon={<Message size={18} />} label="All Chats" />
        {[...folders].map(([id, folder]) => (
          <SettingsRow
            key={id}
            icon={<Folder size={18} />}
            label={folder.name?.text?.text ?? 'Folder'}
            value={folder.included_chat_ids?.length || undefined}
            onClick={() => setEditing(id)}
          >
            {folder.is_shareable && <Link size={16} />}
            {folderColor(folder) && (
              <span className={styles.dot} style={{ background: folderColor(folder) }} />
            )}
          </SettingsRow>
        ))}
        <SettingsRow icon={<Add size={18} />} label="Create Folder" chevron={false} onClick={create} />
      </SettingsCard>
      <FolderEditorDialog
        open={editing !== null}
        mode={folderId === null ? 'create' : 'edit'}
        folderId={folderId}
        folderData={edited.value}
        isLoadingFolderData={edited.loading}
        onClose={() => setEditing(null)}
        onFolderCreated={reload}
        onFolderEdited={reload}
      />
    </>
  );
}
