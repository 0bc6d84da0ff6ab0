import { type RefObject, useCallback, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { useLatest } from '../../../foundation/kit';
import type { CustomEmojiChoice, RichTextAreaHandle } from '../editor';
import { MediaPicker } from '../picker';
import type { ComposerSender } from '../sending';
import styles from './ComposerView.module.css';

interface PickerPopupProps {
  chatId: number;
  canSendMedia: boolean;
  editor: RefObject<RichTextAreaHandle | null>;
  /** The button that toggles the picker; a click on it does not count as a click outside. */
  toggle: RefObject<HTMLElement | null>;
  sender: ComposerSender;
  onClose(): void;
}

/** The minimum distance between the picker and the window's top edge. */
const TOP_CLEARANCE_PX = 48;

/** The picker above the composer: emoji are inserted into the text, stickers and GIFs are sent at once. */
export function PickerPopup({ chatId, canSendMedia, editor, toggle, sender, onClose }: PickerPopupProps) {
  const popup = useRef<HTMLDivElement>(null);
  const close = useLatest(onClose);

  // Runs after every render, since a growing text leaves less room above the composer.
  useLayoutEffect(() => {
    const room = popup.current!.getBoundingClientRect().bottom - TOP_CLEARANCE_PX;
    popup.current!.style.setProperty('--picker-room', `${room}px`);
  });

  useEffect(() => {
    const onMouseDown = ({ target }: MouseEvent) => {
      if (![popup, toggle].some(({ current }) => current?.contains(target as Node))) close.current();
    };
    document.addEventListener('mousedown', onMouseDown);
    return () => document.removeEventListener('mousedown', onMouseDown);
  }, [toggle, close]);

  /** A click leaves the focus in the editor, so the toggle only has it when it was pressed by a key. */
  const focusIfByKeyboard = useCallback(
    (picker: HTMLElement | null) => {
      if (picker && document.activeElement === toggle.current) picker.querySelector('input')?.focus();
    },
    [toggle],
  );

  // Stable functions, so that a keystroke does not re-render the picker's two thousand buttons.
  const choices = useMemo(() => {
    const closeBehind = (sending: Promise<void>) => {
      close.current();
      editor.current?.focus();
      void sending;
    };
    return {
      onSelectEmoji(emoji: string) {
        editor.current?.insertText(emoji);
        sender.noteEmojiUsed(emoji);
      },
      onSelectCustomEmoji(emoji: CustomEmojiChoice) {
        editor.current?.insertCustomEmoji(emoji);
        sender.noteEmojiUsed(emoji);
      },
      onSendSticker: (sticker: Td.sticker) => closeBehind(sender.sendSticker(sticker)),
      onSendAnimation: (animation: Td.animation) => closeBehind(sender.sendAnimation(animation)),
      onSendInlineResult: (queryId: string, resultId: string) =>
        closeBehind(sender.sendInlineResult(queryId, resultId)),
    };
  }, [editor, sender, close]);

  return (
    <div ref={popup} className={styles.picker}>
      <MediaPicker ref={focusIfByKeyboard} chatId={chatId} canSendMedia={canSendMedia} {...choices} />
    </div>
  );
}
