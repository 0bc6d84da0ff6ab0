/*
 * Connects the rail to the account's folders: it supplies names and unread counts, and carries out
 * selecting, creating, editing, marking as read and deleting. The menu, the editor and the delete
 * dialog are each shown while their state is set. Creation takes several steps: the known folders
 * are remembered before the editor opens, the editor reports success, and the first folder id that
 * was not known before is then selected.
 */
import { memo, useEffect, useRef, useState } from 'react';
import { CircleCheck, Delete, Edit } from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import { logFailure, logFailureAs, logged } from '../../foundation/observability';
import type { UserStays } from '../../foundation/routes';
import { useChatFoldersStore } from '../../foundation/stores';
import { BasicMenu, type BasicMenuItem, ConfirmDialog, lazyScreen } from '../../foundation/ui';
import {
  deleteChatFolder,
  markChatListRead,
  useChatFolders,
  useFolderUnreadCounts,
} from '../../telegram/data';
import { usePremiumLimit, usePremiumPromptStore } from '../../telegram/preferences';
import { showListFailure, usePointMenu } from '../row';
import { FolderRibbonUI, type RailFolder } from './FolderRibbonUI';
import type { RailExpansion } from './useRailExpansion';

/**
 * The editor's code is imported on demand. The rail calls `preload` when the pointer moves over
 * it, so that loading can begin before a click.
 */
const FolderEditor = lazyScreen(
  async () => (await import('../../chat-management/folders')).FolderEditor,
  null,
);

/** A chat dropped on the rail; `folderId` is null if it was not dropped on a folder. */
export interface ChatDrop {
  chatId: number;
  chatTitle: string;
  folderId: number | null;
  folderName?: string;
}

interface FolderRibbonVerticalProps extends RailExpansion {
  selectedFolderId: number | null;
  /** Null selects all chats. */
  onFolderSelect(folderId: number | null): void;
  onChatDrop(drop: ChatDrop): void;
}

const ICON_PX = 18;

export const FolderRibbonVertical = memo(function FolderRibbonVertical({
  selectedFolderId,
  onFolderSelect,
  onChatDrop,
  ...expansion
}: FolderRibbonVerticalProps) {
  const { folders, reloadFolders } = useChatFolders();
  const folderLimit = usePremiumLimit('folders').max;
  const unread = useFolderUnreadCounts([...folders.keys()]);
  const { menu, open: openMenu, close: closeMenu } = usePointMenu<RailFolder>();
  // Null means closed. An object whose `folderId` is null opens the editor for a new folder.
  const [editor, setEditor] = useState<{ folderId: number | null } | null>(null);
  // Holds the folder rather than its id, so that the dialog still has a name to show if the folder
  // disappears from the list meanwhile.
  const [pendingDelete, setPendingDelete] = useState<RailFolder | null>(null);
  // The callback is wrapped in an object because React would call a bare function passed to the
  // setter as an updater.
  const [created, setCreated] = useState<{ stays: UserStays } | null>(null);
  const foldersBeforeCreation = useRef(folders);

  // The folder may have been deleted here or on another device.
  const isSelectionGone = selectedFolderId !== null && !folders.has(selectedFolderId);
  // A null selection never counts as gone, so the effect does not fire again once the parent has
  // switched to all chats.
  useEffect(() => {
    if (isSelectionGone) onFolderSelect(null);
  }, [isSelectionGone, onFolderSelect]);

  // Telegram responds before the local mirror has the new folder, so it is selected once it appears.
  const createdId = created
    ? [...folders.keys()].find((id) => !foldersBeforeCreation.current.has(id))
    : undefined;
  // If the folders were 2 and 3 and are now 2, 3 and 5, `createdId` is 5. Clearing `created` ends
  // the search, so a folder that is added later is not selected as well. `stays()` is asked at
  // this moment, not when the editor reported success, because the folder can appear some time
  // afterwards.
  useEffect(() => {
    if (createdId === undefined) return;
    setCreated(null);
    if (created?.stays()) onFolderSelect(createdId);
  }, [created, createdId, onFolderSelect]);

  // The error is handled inside the action, so the promise passed to `useAsyncAction` does not
  // reject, and the user learns of the failure from `showListFailure`.
  const marking = useAsyncAction((folderId: number) =>
    markChatListRead({ chatList: { _: 'chatListFolder', chat_folder_id: folderId } }).catch((error) => {
      logFailure('Error marking folder as read:', error);
      showListFailure('Failed to mark folder as read.');
    }),
  );
  const deletion = useAsyncAction(
    async (folderId: number) => {
      await logged('Error deleting folder:', () => deleteChatFolder(folderId));
      // Not reached if the awaited call rejects, so the folder then stays in the store.
      useChatFoldersStore.getState().removeFolder(folderId);
    },
    {
      scope: pendingDelete,
      done: 'Folder deleted',
      failed: "Couldn't delete the folder",
      // Besides this, only the dialog's own `onClose` clears `pendingDelete`, so after a failure
      // the dialog stays open and can show `deletion.error`.
      onSuccess: () => setPendingDelete(null),
      describeError: 'Failed to delete folder. Please try again.',
    },
  );

  // Either action disables the whole menu while it runs. The busy state is shared by all folders,
  // so the menu of another folder is disabled too. "Read All" is left out if the folder has
  // nothing unread.
  const menuItemsOf = (folder: RailFolder): BasicMenuItem[] => {
    const disabled = marking.busy || deletion.busy;
    const readAll = {
      label: marking.busy ? 'Marking as Read…' : 'Read All',
      icon: <CircleCheck size={ICON_PX} />,
      disabled,
      onClick: () => marking.run(folder.id),
    };
    return [
      {
        label: 'Edit Folder',
        icon: <Edit size={ICON_PX} />,
        disabled,
        onClick: () => setEditor({ folderId: folder.id }),
      },
      ...(folder.unreadCount > 0 ? [readAll] : []),
      {
        label: 'Delete Folder',
        icon: <Delete size={ICON_PX} />,
        destructive: true,
        disabled,
        onClick: () => setPendingDelete(folder),
      },
    ];
  };

  // Folders with an empty name are not drawn, but they still count towards the limit below, which
  // uses `folders.size`. A folder without a known unread count gets 0.
  return (
    <>
      <FolderRibbonUI
        {...expansion}
        onPointerOver={FolderEditor.preload}
        allUnreadCount={unread.categories.all}
        folders={[...folders]
          .map(([id, { name }]) => ({ id, name: name.text.text, unreadCount: unread.folders[id] ?? 0 }))
          .filter(({ name }) => name)}
        selectedId={selectedFolderId}
        onSelect={onFolderSelect}
        onFolderMenu={openMenu}
        onCreateFolder={() => {
          // With a limit of 10, nine folders still open the editor, while ten show the premium
          // prompt instead.
          if (folders.size >= folderLimit) return usePremiumPromptStore.getState().show('folders');
          // Must be taken before the editor opens. Taken after creation, it might already contain
          // the new folder, which would then never be found as new.
          foldersBeforeCreation.current = folders;
          setEditor({ folderId: null });
        }}
        onChatDrop={(chat, folder) =>
          onChatDrop({
            chatId: chat.id,
            chatTitle: chat.title,
            folderId: folder?.id ?? null,
            folderName: folder?.name,
          })
        }
      />
      {menu && (
        <BasicMenu
          open
          anchorPoint={menu.point}
          ariaLabel={`Actions for ${menu.subject.name}`}
          menuItems={menuItemsOf(menu.subject)}
          onOpenChange={(open) => !open && closeMenu()}
        />
      )}
      {editor && (
        <FolderEditor
          folderId={editor.folderId}
          onCreated={(stays) => {
            // Set before the reload, so the search for the new id is on when the folders arrive. A
            // failed reload is only logged; `created` stays set, and the folder is selected
            // whenever it does appear.
            setCreated({ stays });
            reloadFolders().catch(logFailureAs('Failed to refresh folders after create:'));
          }}
          onEdited={() => void reloadFolders().catch(logFailureAs('Failed to refresh folders after edit:'))}
          onClose={() => setEditor(null)}
        />
      )}
      {pendingDelete && (
        <ConfirmDialog
          isOpen
          title="Delete folder"
          message={
            <>
              Delete the folder <strong>{pendingDelete.name || 'this folder'}</strong>? Your chats will not be
              deleted.
            </>
          }
          confirmLabel="Delete"
          confirmVariant="danger"
          isConfirming={deletion.busy}
          error={deletion.error}
          onConfirm={() => deletion.run(pendingDelete.id)}
          onClose={() => setPendingDelete(null)}
        />
      )}
    </>
  );
});
FolderRibbonVertical.displayName = 'FolderRibbonVertical';
