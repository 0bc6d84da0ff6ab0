import { createContext, type KeyboardEvent, type MouseEvent, use } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { classNames } from '../../foundation/ui';
import { messageKey } from '../../telegram/data';
import { ActionsController } from './actionsController';
import styles from './SelectionToolbar.module.css';

/** The default for rows outside a manager, where nothing can be selected. */
export const MessageSelectionContext = createContext(new ActionsController());

/**
 * The props of a row that shows these messages: in selection mode, a click anywhere on the row toggles them, and so do
 * Space and Enter while the row has the focus.
 */
export function useSelectionModeProps(messages: readonly Td.message[]) {
  const controller = use(MessageSelectionContext);
  const isSelecting = useStore(controller.state, ({ selected }) => selected.length > 0);
  const isSelected = useStore(controller.state, ({ selected }) =>
    messages.every((message) => selected.some((other) => messageKey(other) === messageKey(message))),
  );
  if (!isSelecting) return {};
  return {
    className: classNames(styles.selectable, isSelected && styles.selected),
    'data-selectable': true,
    'data-selected': isSelected || undefined,
    // Leaves the focus where the user writes: a space typed next would toggle the row again.
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
    onClickCapture(event: MouseEvent) {
      event.preventDefault();
      event.stopPropagation();
      controller.toggle(messages);
    },
    onKeyDown(event: KeyboardEvent) {
      if (event.target !== event.currentTarget || (event.key !== ' ' && event.key !== 'Enter')) return;
      event.preventDefault();
      controller.toggle(messages);
    },
  };
}
