import { useFollow } from '../../foundation/kit';
import { logged } from '../../foundation/observability';
import type { UserStays } from '../../foundation/routes';
import { Dialog } from '../../foundation/ui';
import { invokeGetChatFolder } from '../../telegram/data';
import { ReadFailure } from '../panel';
import { FolderEditorDialog } from './FolderEditorDialog';

interface FolderEditorProps {
  /** Null creates a folder. */
  folderId: number | null;
  /** `stays` returns whether the user still waits for the folder. */
  onCreated(stays: UserStays): void;
  onEdited(): void;
  onClose(): void;
}

/** Loads the folder from Telegram for the editor, since the folder lists contain only its name. */
export function FolderEditor({ folderId, onCreated, onEdited, onClose }: FolderEditorProps) {
  const { value, loading, error, refresh } = useFollow(folderId, {
    read: () => logged('Error loading folder for edit:', () => invokeGetChatFolder(Number(folderId))),
  });
  if (error) {
    return (
      <Dialog isOpen size="sm" title="Edit Folder" onClose={onClose}>
        <ReadFailure onRetry={refresh} />
      </Dialog>
    );
  }
  return (
    <FolderEditorDialog
      mode={folderId === null ? 'create' : 'edit'}
      folderId={folderId}
      folderData={value}
      isLoadingFolderData={loading}
      onFolderCreated={({ stays }) => onCreated(stays)}
      onFolderEdited={onEdited}
      onClose={onClose}
    />
  );
}
