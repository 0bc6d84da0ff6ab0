/*
 * Holds which chat is dragged and which one it is over, and turns a drop or a key step into a new
 * order of pinned ids for `onChange`. While both are set, `displacementOf` tells how far each row
 * shifts as a preview. The order of `chats` itself changes only when the caller passes new ones.
 */
import { type DragEvent, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useLatest } from '../../foundation/kit';
import { isPinnedInList } from '../row';
import { movePin, pinDisplacement } from './pinnedOrder';

/** Reorders the pinned chats among `chats` by drag and drop or with the keyboard. The handlers are stable. */
export function usePinnedReorder(
  chats: readonly Td.chat[],
  list: Td.ChatList,
  onChange?: (chatIds: number[]) => void,
) {
  const [draggedId, setDraggedId] = useState<number | null>(null);
  const [targetId, setTargetId] = useState<number | null>(null);
  const readPinnedIds = () => chats.filter((chat) => isPinnedInList(chat, list)).map(({ id }) => id);
  const latest = useLatest({ readPinnedIds, draggedId, targetId, list, onChange });

  const rowHandlers = useMemo(() => {
    // An unpinned chat gives a `from` of -1, and an unpinned target or a step past either end
    // gives an index without an id. In these cases `onChange` is not called.
    const move = (chatId: number, placeOf: (ids: number[], from: number) => number) => {
      const ids = latest.current.readPinnedIds();
      const from = ids.indexOf(chatId);
      const to = placeOf(ids, from);
      if (from >= 0 && to !== from && ids[to] !== undefined)
        latest.current.onChange?.(movePin(ids, from, to));
    };
    return {
      onChatDragStart(chat: Td.chat) {
        setDraggedId(isPinnedInList(chat, latest.current.list) ? chat.id : null);
        setTargetId(null);
      },
      onDragOver: (chat: Td.chat) => setTargetId(chat.id),
      onChatDragEnd(isDropped: boolean) {
        // Read through `latest`, since the memoized handlers would otherwise keep the state of an
        // earlier render.
        const { draggedId, targetId } = latest.current;
        if (isDropped && draggedId !== null && targetId !== null)
          move(draggedId, (ids) => ids.indexOf(targetId));
        setDraggedId(null);
        setTargetId(null);
      },
      onPinStep: (chat: Td.chat, step: number) => move(chat.id, (_, from) => from + step),
    };
  }, [latest]);

  const ids = draggedId !== null && targetId !== null ? readPinnedIds() : [];
  return {
    rowHandlers,
    draggedId,
    /** In rows. */
    displacementOf(chatId: number): number {
      // With pins 7, 8, 9 and 7 dragged over 9, the indexes for chat 8 are 1, 0 and 2, so it moves
      // by -1. Without a target `ids` is empty, and the result is 0.
      const [index = -1, from = -1, to = -1] = [chatId, draggedId, targetId].map((id) =>
        ids.indexOf(id ?? 0),
      );
      return Math.min(index, from, to) < 0 ? 0 : pinDisplacement(index, from, to);
    },
    /** Dragging a chat out of the list, for example to a folder, leaves the pins unchanged. */
    onListDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      // Leave events also come when the pointer passes between elements inside the list, and those
      // must not clear the target.
      if (!currentTarget.contains(relatedTarget as Node | null)) setTargetId(null);
    },
  };
}
