import { type ReactNode, useMemo, useRef, useState } from 'react';
import { Virtuoso } from 'react-virtuoso';
import { Info } from '../../icons';
import { useAnnouncement } from '../../kit/announce';
import { classNames } from '../classNames';
import { Button } from '../controls/Button';
import { IconButton } from '../controls/IconButton';
import { SearchBar } from '../controls/SearchBar';
import dialogStyles from '../dialogs/Dialog.module.css';
import { DialogFoot, DialogHead } from '../dialogs/DialogFrame';
import { isFocusLost } from '../focus/returnPath';
import { rowListProps } from '../focus/rows';
import { useFocusSuccession } from '../focus/useFocusSuccession';
import { useFocusWhen } from '../focus/useFocusWhen';
import { Badge } from '../layout/Badge';
import { Stack } from '../layout/Stack';
import { GreyGlass, WhiteGlass } from '../layout/surfaces';
import { Text } from '../layout/Text';
import { Alert } from '../notices/Alert';
import { AvailableList } from './AvailableList';
import { EmptyMessage, virtualListParts } from './listParts';
import { PickerRow } from './PickerRow';
import { arrangePickerItems, type ItemAction, type ItemKey } from './pickerItems';
import styles from './TwoColumnPicker.module.css';
import { type EarlyPresses, useAwaitedPresses } from './useAwaitedPresses';

export interface TwoColumnPickerProps<Item> {
  /** The candidates: the current search result or pages. */
  availableItems: readonly Item[];
  selectedItems: readonly Item[];
  /** Items already part of the target: listed after the candidates and not clickable. */
  existingItems?: readonly Item[];
  /** The key of an item; a number and its text are equivalent. */
  getItemKey: (item: Item) => ItemKey;
  /** The name that a screen reader says once the item has moved to the other column. */
  getItemName?: (item: Item) => string;
  /** Renders a row, given what a click on it does. */
  renderItem: (item: Item, action: ItemAction) => ReactNode;
  /** Renders a control beside a selected row; using it does not remove the item. */
  renderSelectedControl?: (item: Item) => ReactNode;

  title?: ReactNode;
  description?: ReactNode;
  /** A control to the right of the description. */
  descriptionAside?: ReactNode;
  /** The position in a longer flow, as in "Step 2 of 2 (optional)". */
  stepInfo?: { label?: string; current: number; total: number; suffix?: string };
  /** Shows a help icon beside the heading; requires `onHelpClick`. */
  showHelpIcon?: boolean;
  onHelpClick?: () => void;
  /** Content between the header and the columns. */
  headerSlot?: ReactNode;
  availableLabel?: ReactNode;
  selectedLabel?: ReactNode;

  searchQuery: string;
  onSearchChange: (text: string) => void;
  searchPlaceholder?: string;

  onAddItem: (item: Item) => void;
  onRemoveItem: (item: Item) => void;
  /** Omit it to hide the add-all button. */
  onAddAll?: () => unknown;
  addAllLabel?: string;
  /** Shows the add-all button only during a search. */
  addAllRequiresSearch?: boolean;
  isAddingAll?: boolean;
  /** Omit it to hide the remove-all button. */
  onRemoveAll?: () => void;
  /** Disables changes of the selection while the caller loads or saves. */
  isSelectionDisabled?: boolean;
  /** Disables them during a search: an item that is clicked meanwhile moves once the search has ended. */
  isSearching?: boolean;
  /** The number of available items is a lower bound. */
  availableCountIncomplete?: boolean;
  selectionError?: ReactNode;

  onSubmit: () => void;
  submitButtonLabel?: ReactNode;
  isSubmitDisabled?: boolean;
  allowEmptySubmit?: boolean;
  /** The submission is running: the selection is frozen, and the submit button shows a spinner. */
  isSubmitting?: boolean;
  /** Omit it to hide the back button. */
  onBack?: () => void;
  /** A result that replaces the available items while `show` is set. */
  successState?: {
    show: boolean;
    icon?: ReactNode;
    title?: ReactNode;
    message?: ReactNode;
    actionLabel?: ReactNode;
    onAction?: () => void;
  };

  availableEmptyMessage?: ReactNode;
  selectedEmptyMessage?: ReactNode;
  /** Allows a long column of available items to render only the visible rows. */
  virtualizeAvailableItems?: boolean;
  hasMoreAvailableItems?: boolean;
  /** Requests the next page, possibly several times; the caller ignores redundant calls. */
  onAvailableEndReached?: () => void;
  /** Called with the keys of the visible available rows. */
  onAvailableVisibleIdsChanged?: (keys: ItemKey[]) => void;
  /** How far beyond its visible area a virtualised list renders rows, in pixels. */
  availableItemSize?: number;
  /** Content between the columns and the buttons. */
  children?: ReactNode;
}

/** "Add All" can select thousands; a longer selection than this renders only the visible rows. */
const MAX_PLAIN_SELECTED_ROWS = 100;

const noItems: readonly never[] = [];

/** The content of a `PickerDialog`: selects items from a larger list. A click moves an item to the other column. */
export function TwoColumnPicker<Item>({
  availableItems,
  selectedItems,
  existingItems = noItems,
  getItemKey,
  getItemName = () => 'Item',
  renderItem,
  renderSelectedControl,
  title,
  description,
  descriptionAside,
  stepInfo,
  showHelpIcon,
  onHelpClick,
  headerSlot,
  availableLabel,
  selectedLabel,
  searchQuery,
  onSearchChange,
  searchPlaceholder = 'Search',
  onAddItem,
  onRemoveItem,
  onAddAll,
  addAllLabel,
  addAllRequiresSearch = false,
  isAddingAll = false,
  onRemoveAll,
  isSelectionDisabled = false,
  isSearching = false,
  availableCountIncomplete = false,
  selectionError,
  onSubmit,
  submitButtonLabel,
  isSubmitDisabled = false,
  isSubmitting = false,
  allowEmptySubmit = false,
  onBack,
  successState,
  availableEmptyMessage,
  selectedEmptyMessage,
  hasMoreAvailableItems = false,
  children,
  ...virtualList
}: TwoColumnPickerProps<Item>) {
  const { selected, availableCount, rows } = useMemo(
    () => arrangePickerItems(availableItems, selectedItems, existingItems, getItemKey),
    [availableItems, selectedItems, existingItems, getItemKey],
  );
  const search = useRef<HTMLInputElement>(null);
  const isBusy = isAddingAll || isSelectionDisabled || isSearching || isSubmitting;
  const canSubmit = !isBusy && !isSubmitDisabled && (allowEmptySubmit || selected.length > 0);
  const offersAddAll = onAddAll && (!addAllRequiresSearch || searchQuery.trim() !== '');

  // Whoever has pressed a column's last row by key goes on with the next name.
  const searchAgain = () => {
    if (!isFocusLost()) return;
    search.current?.focus();
    search.current?.select();
  };
  useFocusWhen(availableCount === 0, searchAgain);
  useFocusWhen(selected.length === 0, searchAgain);

  const [moved, setMoved] = useState<Item>();
  const isSelected = moved && selected.some((item) => getItemKey(item) === getItemKey(moved));
  const add = (item: Item) => {
    setMoved(item);
    onAddItem(item);
  };
  const remove = (item: Item) => {
    setMoved(item);
    onRemoveItem(item);
  };
  const { forgetPresses, ...earlyPresses } = useAwaitedPresses(isSearching, (key) => {
    const available = rows.find((row) => row.key === key && row.action === 'add');
    if (available) return add(available.item);
    const chosen = selected.find((item) => String(getItemKey(item)) === key);
    if (chosen) remove(chosen);
  });
  const hasFoundNothing = rows.length === 0 && !isBusy && searchQuery.trim() !== '';
  const outcome = moved && `${getItemName(moved)} ${isSelected ? 'selected' : 'not selected'}`;
  useAnnouncement(outcome ?? (hasFoundNothing ? 'Nothing found' : null));

  return (
    <div className={styles.picker}>
      <Head
        stepInfo={stepInfo}
        title={title}
        description={description}
        descriptionAside={descriptionAside}
        onHelpClick={showHelpIcon ? onHelpClick : undefined}
      />
      {headerSlot && <div className={styles.slot}>{headerSlot}</div>}
      {selectionError && (
        <Alert severity="error" className={styles.slot}>
          {selectionError}
        </Alert>
      )}
      <div className={styles.columns}>
        <GreyGlass className={styles.column}>
          <ColumnHeading
            label={availableLabel}
            count={availableCount}
            isLowerBound={hasMoreAvailableItems || availableCountIncomplete}
          >
            {offersAddAll && (
              <button
                type="button"
                className={styles.bulkAction}
                disabled={isBusy || (availableCount === 0 && !hasMoreAvailableItems)}
                onClick={() => void onAddAll()}
              >
                {isAddingAll ? 'Adding…' : (addAllLabel ?? 'Add All')}
              </button>
            )}
          </ColumnHeading>
          <SearchBar
            ref={search}
            data-autofocus // controls above it would otherwise take what is typed
            fullWidth
            value={searchQuery}
            placeholder={searchPlaceholder}
            onSearch={(text) => {
              setMoved(undefined);
              forgetPresses();
              onSearchChange(text);
            }}
          />
          {successState?.show ? (
            <SuccessPanel {...successState} />
          ) : (
            <AvailableList
              {...virtualList}
              {...earlyPresses}
              rows={rows}
              isBusy={isBusy}
              getItemKey={getItemKey}
              renderItem={renderItem}
              onAddItem={add}
              hasMoreAvailableItems={hasMoreAvailableItems}
              availableEmptyMessage={availableEmptyMessage}
            />
          )}
        </GreyGlass>
        <WhiteGlass className={styles.column}>
          <ColumnHeading label={selectedLabel} count={selected.length}>
            {onRemoveAll && (
              <button
                type="button"
                className={styles.bulkAction}
                disabled={isBusy || selected.length === 0}
                onClick={() => {
                  onRemoveAll();
                  search.current?.focus(); // the pressed button is disabled now
                }}
              >
                Remove All
              </button>
            )}
          </ColumnHeading>
          <SelectedList
            {...earlyPresses}
            selected={selected}
            isBusy={isBusy}
            getItemKey={getItemKey}
            renderItem={renderItem}
            renderSelectedControl={renderSelectedControl}
            onRemoveItem={remove}
            emptyMessage={selectedEmptyMessage}
          />
        </WhiteGlass>
      </div>
      {children && <div className={styles.slot}>{children}</div>}
      <DialogFoot
        busy={isSubmitting}
        onCancel={onBack}
        cancelLabel={onBack ? 'Back' : null}
        cancelDisabled={isBusy}
        onSubmit={() => {
          setMoved(undefined);
          onSubmit();
        }}
        submitLabel={submitButtonLabel}
        submitDisabled={!canSubmit}
      />
    </div>
  );
}
TwoColumnPicker.displayName = 'TwoColumnPicker';

function Head({
  stepInfo,
  title,
  description,
  descriptionAside,
  onHelpClick,
}: Pick<
  TwoColumnPickerProps<never>,
  'stepInfo' | 'title' | 'description' | 'descriptionAside' | 'onHelpClick'
>) {
  if (!stepInfo && !title && !description && !onHelpClick) return null;
  return (
    <DialogHead
      aside={
        onHelpClick && (
          <IconButton type="button" size="sm" aria-label="Help" onClick={() => onHelpClick()}>
            <Info />
          </IconButton>
        )
      }
    >
      {stepInfo && (
        <p className={dialogStyles.subtitle}>
          {`${stepInfo.label || 'Step'} ${stepInfo.current} of ${stepInfo.total}`}
          {stepInfo.suffix && ` ${stepInfo.suffix}`}
        </p>
      )}
      {title && <Text variant="h3">{title}</Text>}
      {description && (
        <div className={styles.description}>
          <div className={dialogStyles.subtitle}>{description}</div>
          {descriptionAside}
        </div>
      )}
    </DialogHead>
  );
}

interface ColumnHeadingProps {
  label: ReactNode;
  count: number;
  /** There may be more than `count`. */
  isLowerBound?: boolean;
  /** Actions on the whole column. */
  children: ReactNode;
}

function ColumnHeading({ label, count, isLowerBound = false, children }: ColumnHeadingProps) {
  return (
    <div className={styles.headingRow}>
      <Text as="span" variant="body-medium" weight="medium" truncate>
        {label}
      </Text>
      <Badge size="sm">
        <span>
          {count.toLocaleString()}
          {isLowerBound && (
            // biome-ignore lint/a11y/useAriaPropsSupportedByRole: read out in place of the plus sign.
            <span title="More matching items may be available" aria-label="or more">
              +
            </span>
          )}
        </span>
      </Badge>
      {children}
    </div>
  );
}

interface SelectedListProps<Item>
  extends EarlyPresses,
    Pick<TwoColumnPickerProps<Item>, 'getItemKey' | 'renderItem' | 'renderSelectedControl' | 'onRemoveItem'> {
  selected: readonly Item[];
  isBusy: boolean;
  emptyMessage?: ReactNode;
}

function SelectedList<Item>({
  selected,
  isBusy,
  awaitedKeys,
  onEarlyPress,
  getItemKey,
  renderItem,
  renderSelectedControl,
  onRemoveItem,
  emptyMessage = 'No items selected',
}: SelectedListProps<Item>) {
  const list = useRef<HTMLDivElement>(null);
  useFocusSuccession(list);
  const drawRow = (item: Item) => {
    const key = String(getItemKey(item));
    return (
      <PickerRow
        key={key}
        isInert={isBusy}
        isAwaited={awaitedKeys.has(key)}
        control={renderSelectedControl?.(item)}
        onPress={() => onRemoveItem(item)}
        onEarlyPress={() => onEarlyPress?.(key)}
      >
        {renderItem(item, 'remove')}
      </PickerRow>
    );
  };
  const isLong = selected.length > MAX_PLAIN_SELECTED_ROWS;
  return (
    <div
      ref={list}
      className={isLong ? styles.virtualList : styles.list}
      {...rowListProps}
      tabIndex={selected.length > 0 ? 0 : undefined}
    >
      {selected.length === 0 && <EmptyMessage>{emptyMessage}</EmptyMessage>}
      {isLong ? (
        <Virtuoso
          tabIndex={-1}
          components={virtualListParts}
          data={selected}
          computeItemKey={(_, item) => String(getItemKey(item))}
          itemContent={(_, item) => drawRow(item)}
        />
      ) : (
        selected.map(drawRow)
      )}
    </div>
  );
}

function SuccessPanel({
  icon,
  title,
  message,
  actionLabel,
  onAction,
}: NonNullable<TwoColumnPickerProps<never>['successState']>) {
  return (
    <div className={classNames(styles.list, styles.success)}>
      {icon && <span className={styles.successIcon}>{icon}</span>}
      <Stack spacing="xs" align="center">
        <Text variant="h4">{title}</Text>
        <Text as="div" variant="body-small" color="secondary">
          {message}
        </Text>
      </Stack>
      <Button type="button" onClick={() => onAction?.()}>
        {actionLabel}
      </Button>
    </div>
  );
}
