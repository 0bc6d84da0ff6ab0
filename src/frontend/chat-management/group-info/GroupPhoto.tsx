/*
 * Shows a group's picture as a button in two forms: one opens an enlarged view, the other picks an
 * image file and uploads it. The enlarged view uses whichever size of the photo has a URL,
 * preferring the big one. An upload changes nothing here directly; the avatar is drawn from the
 * `chat` that is passed in.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram, useTelegramFileUrl } from '../../foundation/avatars';
import { Close, EditPhoto } from '../../foundation/icons';
import { announce, IMAGE_UPLOAD_HINT, useAsyncAction } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { IconButton, ModalDialog } from '../../foundation/ui';
import { invokeSetChatPhoto, refusalSentence, TelegramRefusal } from '../../telegram/data';
import { PanelHead } from '../panel';
import styles from './groupInfo.module.css';

/**
 * Shared by both buttons, so the picture keeps its size when the panel switches between viewing
 * and managing.
 */
const PHOTO_SIZE_PX = 104;

/** The group's picture; a click enlarges it. */
export function GroupPhoto({ chat }: { chat: Td.chat }) {
  // May still be true when the photo is removed while enlarged; the check of `chat.photo` below
  // then hides the viewer.
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        aria-label="View group photo"
        className={styles.photo}
        disabled={!chat.photo}
        onClick={() => setOpen(true)}
      >
        <AvatarTelegram chat={chat} size={PHOTO_SIZE_PX} />
      </button>
      {isOpen && chat.photo && (
        <PhotoViewer photo={chat.photo} name={chat.title} onClose={() => setOpen(false)} />
      )}
    </>
  );
}

/**
 * Accepts a missing file, because the hook has to be called on every render, whether or not there
 * is a file to show.
 */
const useFileUrl = (file: Td.file | undefined) =>
  useTelegramFileUrl(file?.id, file?.local?.path, {
    requireComplete: true,
    initialIsDownloaded: file?.local?.is_downloading_completed,
  });

function PhotoViewer({ photo, name, onClose }: { photo: Td.chatPhotoInfo; name: string; onClose(): void }) {
  const big = useFileUrl(photo.big);
  const small = useFileUrl(photo.small);
  // Both sizes are requested at once, so the small one can fill in until the big one has a URL and
  // replaces it.
  const url = big ?? small;
  // Not even the dialog's frame is drawn before there is a picture to put in it.
  if (!url) return null;
  return (
    <ModalDialog isOpen title={name} onClose={onClose}>
      <img className={styles.bigPhoto} src={url} alt={name} />
      <IconButton
        type="button"
        size="sm"
        variant="solid"
        aria-label="Close"
        className={styles.closePhoto}
        onClick={onClose}
      >
        <Close />
      </IconButton>
    </ModalDialog>
  );
}

async function changeGroupPhoto(chatId: number): Promise<void> {
  const path = await window.zulvo.files.openFile([
    { name: 'Images', extensions: ['jpg', 'jpeg', 'png', 'webp'] },
  ]);
  // Closing the file dialog without a choice is no failure: nothing is uploaded and nothing
  // announced.
  if (!path) return;
  // A refusal throws here, so the announcement below is made only for a photo that was accepted.
  await invokeSetChatPhoto(chatId, { _: 'inputChatPhotoStatic', photo: { _: 'inputFileLocal', path } });
  announce('Photo changed');
}

/**
 * Logs the failure as well as wording it. A refusal by Telegram is told in its own sentence;
 * anything else, such as a file dialog that fails to open, gets the general one.
 */
function describePhotoError(error: unknown): string {
  const isRefused = error instanceof TelegramRefusal;
  logFailure(`[ManageGroupView] setChatPhoto ${isRefused ? 'failed' : 'error'}:`, error);
  return isRefused ? refusalSentence(error) : 'Failed to update photo';
}

/** The group's picture; a click replaces it. The new picture arrives with the chat's own update. */
export function GroupPhotoEditor({ chat, canChange }: { chat: Td.chat; canChange: boolean }) {
  // Busy from the click until the upload ends, including the time the file dialog is open, so the
  // disabled button cannot open a second one.
  const upload = useAsyncAction(() => changeGroupPhoto(chat.id), { describeError: describePhotoError });
  return (
    <PanelHead
      picture={
        <button
          type="button"
          aria-label="Change group photo"
          className={styles.photo}
          disabled={!canChange || upload.busy}
          onClick={() => upload.run()}
        >
          <AvatarTelegram chat={chat} size={PHOTO_SIZE_PX} />
          {canChange && (
            <span className={styles.photoBadge}>
              <EditPhoto size={16} />
            </span>
          )}
        </button>
      }
    >
      {canChange && (upload.busy ? 'Uploading…' : IMAGE_UPLOAD_HINT)}
      {upload.error && (
        <p role="alert" className={styles.photoError}>
          {upload.error}
        </p>
      )}
    </PanelHead>
  );
}
