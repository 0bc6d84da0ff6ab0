import type { DragEvent } from 'react';
import type * as Td from 'tdlib-types';
import { logFailure } from '../../foundation/observability';

export const CHAT_DRAG_TYPE = 'application/json';

/** The data of a drag that starts on a row. */
export interface ChatDragPayload {
  type: 'chat';
  chatId: number;
  chat: Td.chat;
  isPinned: boolean;
}

export function startChatDrag(
  { currentTarget: row, dataTransfer }: DragEvent<HTMLElement>,
  chat: Td.chat,
  isPinned: boolean,
) {
  const payload: ChatDragPayload = { type: 'chat', chatId: chat.id, chat, isPinned };
  dataTransfer.setData(CHAT_DRAG_TYPE, JSON.stringify(payload));
  dataTransfer.effectAllowed = 'move';

  // The browser ignores a transform on the drag image's own element, so the copy is placed in a frame.
  const { offsetWidth: width, offsetHeight: height } = row;
  const frame = document.createElement('div');
  frame.style.cssText = `position: fixed; top: -1000px; width: ${width}px; height: ${height}px`;
  const copy = frame.appendChild(row.cloneNode(true) as HTMLElement);
  copy.style.cssText = 'opacity: 0.7; scale: 0.8; background: var(--color-surface-raised)';
  document.body.append(frame);
  dataTransfer.setDragImage(frame, width / 2, height / 2);
  // The browser captures the image after this event, so the frame is removed later.
  setTimeout(() => frame.remove());
}

/** The chat in a drop event; null if it contains none. */
export function readChatDrag({ dataTransfer }: DragEvent): Td.chat | null {
  const text = dataTransfer.getData(CHAT_DRAG_TYPE);
  if (!text) return null;
  try {
    const payload: Partial<ChatDragPayload> | null = JSON.parse(text);
    return (payload?.type === 'chat' && payload.chat) || null;
  } catch (error) {
    logFailure('Error parsing drag data:', error);
    return null;
  }
}
