/*
 * Lists the folders from the store as buttons and sends the clicked one to Telegram. Once Telegram
 * has accepted, the folder in the store gets the chat, the buttons stay disabled and a timer calls
 * onBack. A failure leaves the store as it was, shows the error in the dialog and allows another
 * choice.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Folder } from '../../foundation/icons';
import { useChatFoldersStore } from '../../foundation/stores';
import { Button, Dialog, EmptyState } from '../../foundation/ui';
import { includeChatInFolder } from '../../telegram/data';
import { useTelegramAction } from '../../telegram/dialogs';
import styles from './AddToFolderDialog.module.css';

export interface AddToFolderDialogProps {
  chatId: number;
  /** Called when the dialog is closed, and shortly after the chat was added. */
  onBack: () => void;
  onCancel: () => void;
}

const CLOSE_DELAY_MS = 800;

/** Adds a chat to one of the user's folders. Open while mounted. */
export function AddToFolderDialog({ chatId, onBack, onCancel }: AddToFolderDialogProps) {
  const folders = useChatFoldersStore((state) => state.folders);
  // Stays set after a failure; the texts "Adding..." and "Added" therefore also depend on the
  // action being busy or done.
  const [chosenId, setChosenId] = useState<number | null>(null);
  // Set once and not reset: it blocks further choices until the dialog is closed.
  const [isAdded, setIsAdded] = useState(false);

  const add = useTelegramAction(
    async (folderId: number) => {
      setChosenId(folderId);
      // Must come before the store update: if this rejects, the next line is skipped and the
      // folder isn't shown as containing the chat.
      await includeChatInFolder(chatId, folderId);
      useChatFoldersStore.getState().addChatToFolder(folderId, chatId);
    },
    {
      done: 'Added to the folder',
      failed: "Couldn't add the chat to the folder",
      onSuccess: () => setIsAdded(true),
    },
  );

  // Lets the timer call the latest onBack without making it a dependency. Otherwise a parent that
  // passes a new function on every render would restart the delay each time.
  const close = useEffectEvent(() => onBack());
  useEffect(() => {
    if (!isAdded) return;
    const timer = setTimeout(close, CLOSE_DELAY_MS);
    // Closing by hand during the delay unmounts the dialog, and this keeps onBack from being
    // called a second time.
    return () => clearTimeout(timer);
  }, [isAdded]);

  return (
    <Dialog
      isOpen
      size="sm"
      title="Add to Folder"
      error={add.error && `Couldn't add the chat. ${add.error}`}
      onClose={onBack}
      actions={
        <>
          <Button variant="secondary" onClick={() => onCancel()}>
            Cancel
          </Button>
          <Button onClick={() => onBack()}>Done</Button>
        </>
      }
    >
      {folders.size === 0 && <EmptyState compact icon={<Folder />} title="No folders found." />}
      <div className={styles.folders}>
        {[...folders].map(([id, folder]) => {
          // Comes from the store, so a folder that already holds the chat is disabled from the
          // start, whoever added the chat.
          const isIncluded = folder.included_chat_ids.includes(chatId);
          const isJustAdded = id === chosenId && isAdded;
          return (
            <button
              key={id}
              type="button"
              className={styles.folder}
              disabled={add.busy || isAdded || isIncluded}
              onClick={() => add.run(id)}
            >
              <Folder size={20} />
              <bdi>{folder.name.text.text}</bdi>
              <span className={isJustAdded && !isIncluded ? styles.fresh : styles.state}>
                {isIncluded || isJustAdded ? 'Added' : id === chosenId && add.busy && 'Adding...'}
              </span>
            </button>
          );
        })}
      </div>
    </Dialog>
  );
}
