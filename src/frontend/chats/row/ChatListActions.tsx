/*
 * Shows the context menu for a chat row, the question before a chat is deleted or left, and the
 * message for a failed change. All three are driven by the chat menu store: rows need only set its
 * state, and closing a part sets its field back to null. The menu derives its labels and actions
 * from the chat's present state. Changes run through `attempt`, which logs a failure and reports
 * it to the user.
 */
import { useEffect } from 'react';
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
import { logFailure } from '../../foundation/observability';
import { useChatFoldersStore, useUserStore } from '../../foundation/stores';
import { BasicMenu, type BasicMenuItem, lazyScreen, Snackbar, showOutcome } from '../../foundation/ui';
import {
  excludeChatFromFolder,
  includeChatInFolder,
  invokeToggleChatIsPinned,
  setChatMuted,
} from '../../telegram/data';
import { usePremiumLimit, usePremiumPromptStore } from '../../telegram/preferences';
import { readPinnedChatIds } from '../catalog';
import { markChatRead, moveChatToArchive, setMarkedAsUnread } from './chatActions';
import { type ChatMenuSubject, showListFailure, useChatMenuStore } from './chatMenuStore';
import { isInList, isPinnedInList } from './chatOrder';
import { chatKindOf, isMuted, isUnread } from './chatTraits';
import type { MenuPoint } from './usePointMenu';

/**
 * The dialogs are loaded on demand, and the kind decides between them: a private chat is deleted,
 * while a group or channel is left.
 */
const RemovalQuestion = lazyScreen(async () => {
  const { DeletePrivateChatDialog, LeaveGroupView } = await import('../../telegram/dialogs');
  return (props: { chat: Td.chat; onClose(): void }) =>
    chatKindOf(props.chat) === 'private' ? (
      <DeletePrivateChatDialog {...props} />
    ) : (
      <LeaveGroupView {...props} />
    );
}, null);

const ICON_PX = 18;
const TOAST_MS = 6000;
/**
 * The keys are the results of `chatKindOf`, so a label is found for each kind.
 */
const REMOVE_LABELS = { private: 'Delete chat', channel: 'Leave channel', group: 'Leave group' };

/**
 * One known message is replaced by a clearer text. Other messages are shown as they are, and an
 * empty one gives the general sentence.
 */
function folderFailureText(error: unknown): string {
  const message = errorMessage(error);
  return message === 'Folder must contain at least 1 chat'
    ? 'Cannot remove the last chat from a folder. The folder must contain at least one chat.'
    : message || 'An error occurred while updating the folder.';
}

/**
 * Returns at once, so a menu click does not wait for the request. `describe` is a fixed text, or a
 * function where the text depends on the error.
 */
function attempt(request: Promise<unknown>, describe: string | ((error: unknown) => string)): void {
  request.catch((error) => {
    logFailure('A change from the chat list failed', error);
    showListFailure(typeof describe === 'string' ? describe : describe(error));
  });
}

/** The context menu of the chat list's rows, with its confirmation dialogs and error message. */
export function ChatListActions() {
  // The three fields are independent, so the question or an error can be on screen after the menu
  // has closed. The chat's id and the failure text serve as keys: another chat or another message
  // starts with fresh state.
  const { menu, removing, failure } = useChatMenuStore();
  return (
    <>
      {menu && <ChatMenu {...menu} />}
      {removing && (
        <RemovalQuestion
          key={removing.id}
          chat={removing}
          onClose={() => useChatMenuStore.setState({ removing: null })}
        />
      )}
      <Snackbar
        key={failure}
        isOpen={failure !== null}
        severity="error"
        duration={TOAST_MS}
        dismissLabel="Dismiss error"
        onClose={() => useChatMenuStore.setState({ failure: null })}
      >
        {failure}
      </Snackbar>
    </>
  );
}

function ChatMenu({
  chat,
  chatList,
  hideArchive,
  hideAddToFolder,
  point,
}: ChatMenuSubject & { point: MenuPoint }) {
  const folders = useChatFoldersStore((state) => state.folders);
  // The limit depends on the user's account, so it is read from the preferences and not written
  // here as a number.
  const pinLimit = usePremiumLimit('pinnedChats').max;
  const ownId = useUserStore((state) => state.user_id);
  // Loaded early: a question that appears late would take the next letters typed.
  useEffect(() => RemovalQuestion.preload(), []);

  const kind = chatKindOf(chat);
  // Membership of the archive is looked up whatever list the row is in, but the pin is looked up
  // in `chatList`: a chat can be pinned in one list and not in another.
  const archived = isInList(chat, { _: 'chatListArchive' });
  const pinned = isPinnedInList(chat, chatList);
  const muted = isMuted(chat);
  const unread = isUnread(chat);
  // The private chat with oneself has the user's own id. It is compared as text because the store
  // holds the id as a string. This chat gets no entry for deleting.
  const isSavedMessages = kind === 'private' && String(chat.id) === ownId;

  const togglePin = async () => {
    // Only a new pin in the main list is checked against the limit here; unpinning and pins in
    // other lists go straight to the request.
    const needsPlace = !pinned && chatList._ === 'chatListMain';
    // The pinned chats are counted at the moment of the click. With a limit of 5 and 5 chats
    // pinned, the prompt opens and no request is sent; with 4, the chat is pinned. Opening the
    // prompt is not a failure, so no error appears.
    if (needsPlace && (await readPinnedChatIds('main')).length >= pinLimit)
      return usePremiumPromptStore.getState().show('pinnedChats');
    await invokeToggleChatIsPinned(chatList, chat.id, !pinned);
    showOutcome();
  };

  // Each folder becomes a switch: a chat that is inside is marked with a check and gets taken out,
  // and others get put in. A folder without a name is listed by its id, such as "Folder 3".
  const folderItems = [...folders].map(([folderId, folder]): BasicMenuItem => {
    const isInside = isInList(chat, { _: 'chatListFolder', chat_folder_id: folderId });
    return {
      label: folder.name.text.text || `Folder ${folderId}`,
      icon: isInside ? <Check size={ICON_PX} role="img" aria-label="Included" /> : <Folder size={ICON_PX} />,
      action: isInside ? 'exclude' : 'include',
      onClick: () =>
        attempt(
          isInside
            ? excludeChatFromFolder(folderId, chat).then(showOutcome)
            : includeChatInFolder(chat.id, folderId),
          folderFailureText,
        ),
    };
  });

  // Entries that do not apply are `false` and are filtered out before the menu is shown, which
  // keeps the order of the rest fixed.
  const items: (BasicMenuItem | false)[] = [
    !hideArchive && {
      label: archived ? 'Unarchive' : 'Archive',
      icon: <Archive size={ICON_PX} />,
      onClick: () =>
        attempt(
          moveChatToArchive(chat.id, !archived),
          archived ? 'Failed to unarchive chat.' : 'Failed to archive chat.',
        ),
    },
    {
      label: pinned ? 'Unpin' : 'Pin',
      icon: <Pin size={ICON_PX} />,
      onClick: () => attempt(togglePin(), pinned ? 'Failed to unpin chat.' : 'Failed to pin chat.'),
    },
    {
      label: muted ? 'Unmute notifications' : 'Mute notifications',
      icon: muted ? <NotificationOn size={ICON_PX} /> : <NotificationOff size={ICON_PX} />,
      onClick: () =>
        attempt(
          setChatMuted(chat.id, !muted),
          muted ? 'Failed to unmute notifications.' : 'Failed to mute notifications.',
        ),
    },
    {
      label: unread ? 'Mark as read' : 'Mark as unread',
      icon: unread ? <CircleCheck size={ICON_PX} /> : <Message size={ICON_PX} />,
      // Reading needs the whole chat, while marking as unread needs just its id and sets the mark
      // explicitly.
      onClick: () =>
        attempt(
          unread ? markChatRead(chat) : setMarkedAsUnread(chat.id, true),
          unread ? 'Failed to mark chat as read.' : 'Failed to mark chat as unread.',
        ),
    },
    !hideAddToFolder && {
      label: 'Add to folder',
      icon: <Folder size={ICON_PX} />,
      separatorBefore: true,
      children: folderItems.length > 0 ? folderItems : [{ label: 'No folders available', disabled: true }],
    },
    !isSavedMessages && {
      label: REMOVE_LABELS[kind],
      icon: kind === 'private' ? <Delete size={ICON_PX} /> : <LogOut size={ICON_PX} />,
      separatorBefore: true,
      destructive: true,
      // Changes nothing yet: it only puts the chat in the store, which makes `ChatListActions`
      // show the question.
      onClick: () => useChatMenuStore.setState({ removing: chat }),
    },
  ];

  // The menu is open for as long as it is mounted. Closing it clears `menu` in the store, and that
  // removes this component.
  return (
    <BasicMenu
      open
      anchorPoint={point}
      ariaLabel={`Actions for ${chat.title}`}
      menuItems={items.filter((item) => item !== false)}
      onOpenChange={(open) => !open && useChatMenuStore.setState({ menu: null })}
    />
  );
}
