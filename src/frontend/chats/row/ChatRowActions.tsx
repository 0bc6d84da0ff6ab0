/*
 * Turns the current state of one chat into menu items and sends the request behind the chosen one.
 * Labels and actions are both derived from `chat` at each render, so an item does the opposite of
 * the state that it shows. Nothing is changed locally after a request; the menu follows when a new
 * `chat` arrives. The error toast and the removal dialog have their own state, apart from
 * `menuPoint`, so they outlast the closing of the menu.
 */
import { lazy, Suspense, useState } from 'react';
import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../shared/error-text';
import {
  Archive,
  Check,
  CircleCheck,
  Delete,
  Folder,
  LogOut,
  Message,
  NotificationOff,
  NotificationOn,
  Pin,
} from '../../foundation/icons';
import { useChatFoldersStore } from '../../foundation/stores';
import { BasicMenu, type BasicMenuItem, Snackbar } from '../../foundation/ui';
import {
  excludeChatFromFolder,
  includeChatInFolder,
  invokeToggleChatIsPinned,
  setChatMuted,
} from '../../telegram/data';
import { usePremiumLimit, usePremiumPromptStore } from '../../telegram/preferences';
import { useChatCatalogStore } from '../catalog';
import { countPinnedMainChats, markChatRead, moveChatToArchive, setMarkedAsUnread } from './chatActions';
import { isInList, isPinnedInList } from './chatOrder';
import { chatKindOf, isMuted } from './chatTraits';

/**
 * Loads the dialog's module when it is first rendered. `lazy` needs a default export, so the named
 * one is wrapped.
 */
const RemoveChatDialog = lazy(async () => ({
  default: (await import('./RemoveChatDialog')).RemoveChatDialog,
}));

interface ChatRowActionsProps {
  chat: Td.chat;
  chatList: Td.ChatList;
  /** Where the menu is open; null while it is closed. */
  menuPoint: { x: number; y: number } | null;
  onMenuClose(): void;
  hideArchive?: boolean;
  hideAddToFolder?: boolean;
}

const ICON_PX = 18;
const TOAST_MS = 6000;
const REMOVE_LABELS = { private: 'Delete chat', channel: 'Leave channel', group: 'Leave group' };

function folderFailureText(error: unknown): string {
  const message = errorMessage(error);
  // Matches the server's text exactly; any other wording is shown as it is, and an empty message
  // gets the general sentence.
  return message === 'Folder must contain at least 1 chat'
    ? 'Cannot remove the last chat from a folder. The folder must contain at least one chat.'
    : message || 'An error occurred while updating the folder.';
}

/** A row's context menu, with the dialogs and the error toast that it leads to. */
export function ChatRowActions({
  chat,
  chatList,
  menuPoint,
  onMenuClose,
  hideArchive,
  hideAddToFolder,
}: ChatRowActionsProps) {
  const folders = useChatFoldersStore((state) => state.folders);
  const pinLimit = usePremiumLimit('pinnedChats').max;
  const [toast, setToast] = useState<string | null>(null);
  const [isRemoving, setIsRemoving] = useState(false);

  const kind = chatKindOf(chat);
  // Uses the same test as the folders below, so either a held list or a position counts as being
  // in the archive.
  const archived = isInList(chat, { _: 'chatListArchive' });
  const pinned = isPinnedInList(chat, chatList);
  const muted = isMuted(chat);
  // A chat marked by hand counts as unread even at zero messages, so it offers "Mark as read".
  const unread = chat.unread_count > 0 || chat.is_marked_as_unread;

  // The request is already running when it gets here, and nobody waits for it. A rejection is
  // always logged, but reaches the toast only if `describe` is given; pin, mute and unread pass
  // none.
  const attempt = (request: Promise<unknown>, logText: string, describe?: (error: unknown) => string) => {
    request.catch((error) => {
      console.error(logText, error);
      if (describe) setToast(describe(error));
    });
  };

  const togglePin = () => {
    // The limit is checked only for a new pin in the main list; unpinning, and pins in the archive
    // or a folder, go straight to the request.
    const needsPlace = !pinned && chatList._ === 'chatListMain';
    // Reads the catalog at the moment of the click instead of subscribing to it. With a limit of
    // 5, a count of 4 sends the request, while 5 shows the premium prompt.
    if (needsPlace && countPinnedMainChats(useChatCatalogStore.getState().chatSummaryById) >= pinLimit)
      usePremiumPromptStore.getState().show('pinnedChats');
    else attempt(invokeToggleChatIsPinned(chatList, chat.id, !pinned), 'Failed to toggle pin:');
  };

  const folderItems = [...folders].map(([folderId, folder]): BasicMenuItem => {
    // Decides both the icon and the action: a folder with a check mark removes the chat when
    // clicked, the others add it.
    const isInside = isInList(chat, { _: 'chatListFolder', chat_folder_id: folderId });
    return {
      label: folder.name.text.text || `Folder ${folderId}`,
      icon: isInside ? <Check size={ICON_PX} role="img" aria-label="Included" /> : <Folder size={ICON_PX} />,
      onClick: () =>
        attempt(
          isInside ? excludeChatFromFolder(folderId, chat) : includeChatInFolder(chat.id, folderId),
          'Error with folder action:',
          folderFailureText,
        ),
    };
  });

  // Hidden entries stay in the array as `false` and are filtered out where the menu is drawn,
  // which keeps the order readable.
  const items: (BasicMenuItem | false)[] = [
    !hideArchive && {
      label: archived ? 'Unarchive' : 'Archive',
      icon: <Archive size={ICON_PX} />,
      // `archived` is the value from the render that was clicked, so the error text names the
      // attempted action even if the chat has changed since.
      onClick: () =>
        attempt(moveChatToArchive(chat.id, !archived), 'Failed to toggle archive:', () =>
          archived ? 'Failed to unarchive chat.' : 'Failed to archive chat.',
        ),
    },
    { label: pinned ? 'Unpin' : 'Pin', icon: <Pin size={ICON_PX} />, onClick: togglePin },
    {
      label: muted ? 'Unmute notifications' : 'Mute notifications',
      icon: muted ? <NotificationOn size={ICON_PX} /> : <NotificationOff size={ICON_PX} />,
      onClick: () => attempt(setChatMuted(chat.id, !muted), 'Failed to toggle mute:'),
    },
    {
      label: unread ? 'Mark as read' : 'Mark as unread',
      icon: unread ? <CircleCheck size={ICON_PX} /> : <Message size={ICON_PX} />,
      onClick: () =>
        attempt(unread ? markChatRead(chat) : setMarkedAsUnread(chat.id, true), 'Failed to toggle unread:'),
    },
    !hideAddToFolder && {
      label: 'Add to folder',
      icon: <Folder size={ICON_PX} />,
      separatorBefore: true,
      children: folderItems.length > 0 ? folderItems : [{ label: 'No folders available', disabled: true }],
    },
    {
      label: REMOVE_LABELS[kind],
      icon: kind === 'private' ? <Delete size={ICON_PX} /> : <LogOut size={ICON_PX} />,
      separatorBefore: true,
      destructive: true,
      // Sends nothing yet; the request belongs to the dialog, which asks first.
      onClick: () => setIsRemoving(true),
    },
  ];

  return (
    <>
      {menuPoint && (
        <BasicMenu
          open
          anchorPoint={menuPoint}
          menuItems={items.filter((item) => item !== false)}
          onOpenChange={(open) => !open && onMenuClose()}
        />
      )}
      {isRemoving && (
        <Suspense>
          <RemoveChatDialog chat={chat} onClose={() => setIsRemoving(false)} onError={setToast} />
        </Suspense>
      )}
      <Snackbar
        isOpen={toast !== null}
        severity="error"
        duration={TOAST_MS}
        dismissLabel="Dismiss error"
        onClose={() => setToast(null)}
      >
        {toast}
      </Snackbar>
    </>
  );
}
