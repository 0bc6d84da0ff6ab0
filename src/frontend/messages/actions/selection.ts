import { createContext, type MouseEvent, use } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { classNames } from '../../foundation/ui';
import { messageKey } from '../../telegram/data';
import { ActionsController } from './actionsController';
import styles from './SelectionToolbar.module.css';

/** Outside a manager nothing is ever selected. */
export const MessageSelectionContext = createContext(new ActionsController());

/** The properties of a row that shows these messages: while selecting, a click anywhere on it toggles them. */
export function useSelectionModeProps(messages: readonly Td.message[]) {
  const controller = use(MessageSelectionContext);
  const isSelecting = useStore(controller.state, ({ selected }) => selected.length > 0);
  const isSelected = useStore(controller.state, ({ selected }) =>
    messages.every((message) => selected.some((other) => messageKey(other) === messageKey(message))),
  );
  if (!isSelecting) return {};
  return {
    className: classNames(styles.selectable, isSelected && styles.selected),
    'data-selected': isSelected || undefined,
    onClickCapture(event: MouseEvent) {
      event.preventDefault();
      event.stopPropagation();
      controller.toggle(messages);
    },
  };
}
