import { useState } from 'react';
import type { TwoColumnPickerProps } from '../../foundation/ui';
import { useTelegramAction } from '../dialogs';

/** The props that the surrounding screen passes to a picker. */
export interface PickerProps<Item>
  extends Pick<
    TwoColumnPickerProps<Item>,
    | 'title'
    | 'description'
    | 'submitButtonLabel'
    | 'allowEmptySubmit'
    | 'addAllRequiresSearch'
    | 'isSubmitDisabled'
    | 'stepInfo'
    | 'headerSlot'
  > {
  /** The submit button's label while `onSubmit` runs. */
  submittingLabel?: PickerProps<Item>['submitButtonLabel'];
  /**
   * Afterwards the selection and the search are cleared, unless it fails or returns exactly false. Before it fails, it
   * can `select` those who are left for another attempt.
   */
  onSubmit(selected: Item[], select: (items: Item[]) => void): unknown;
  /** Omit it to hide the back button. */
  onBack?(selected: Item[]): void;
}

export const itemKey = (item: { id: number }) => String(item.id);

/** The selection and search text of a picker, with the `TwoColumnPicker` props that change them. */
export function useSelection<Item extends { id: number }>(
  initialItems: readonly Item[] | undefined,
  { title, onSubmit, onBack }: Pick<PickerProps<Item>, 'title' | 'onSubmit' | 'onBack'>,
) {
  const [selectedItems, setSelectedItems] = useState(() => [...(initialItems ?? [])]);
  const [searchQuery, setSearchQuery] = useState('');

  const submit = useTelegramAction(
    async () => {
      const isDone = (await onSubmit(selectedItems, setSelectedItems)) !== false;
      return { isDone, searchedFor: searchQuery };
    },
    {
      failed: title,
      onSuccess({ isDone, searchedFor }) {
        if (!isDone) return;
        setSelectedItems([]);
        setSearchQuery((typed) => (typed === searchedFor ? '' : typed));
      },
    },
  );

  const add = (items: readonly Item[]) =>
    setSelectedItems((held) => [
      ...new Map([...held, ...items].map((item) => [itemKey(item), item])).values(),
    ]);

  return {
    add,
    pickerProps: {
      selectedItems,
      searchQuery,
      selectionError: submit.error,
      isSubmitting: submit.busy,
      getItemKey: itemKey,
      virtualizeAvailableItems: true,
      onSearchChange: setSearchQuery,
      onAddItem: (item: Item) => add([item]),
      onRemoveItem: (item: Item) =>
        setSelectedItems((held) => held.filter((other) => itemKey(other) !== itemKey(item))),
      onRemoveAll: () => setSelectedItems([]),
      onSubmit: submit.run,
      onBack: onBack && (() => onBack(selectedItems)),
    } satisfies Partial<TwoColumnPickerProps<Item>>,
  };
}
