import { useEffect, useEffectEvent } from 'react';
import { FolderEditorDialog } from '../../chat-management/folders';
import { useFollow } from '../../foundation/kit';
import { invokeGetChatFolder } from '../../telegram/data';

interface FolderEditorHostProps {
  /** Null creates a folder. */
  folderId: number | null;
  onCreated(): void;
  onEdited(): void;
  onClose(): void;
}

/** The folder editor, with the folder read from Telegram: the rail knows only its name. */
export function FolderEditorHost({ folderId, onCreated, onEdited, onClose }: FolderEditorHostProps) {
  const { value, loading, error } = useFollow(folderId === null ? null : String(folderId), {
    read: async () => (folderId === null ? null : invokeGetChatFolder(folderId)),
  });

  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (error === undefined) return;
    console.error('Error loading folder for edit:', error);
    close();
  }, [error]);

  return (
    <FolderEditorDialog
      open
      mode={folderId === null ? 'create' : 'edit'}
      folderId={folderId}
      folderData={value}
      isLoadingFolderData={folderId !== null && loading}
      onFolderCreated={onCreated}
      onFolderEdited={onEdited}
      onClose={onClose}
    />
  );
}
