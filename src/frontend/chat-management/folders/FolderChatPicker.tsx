/*
 * Edits a draft of a folder's included or excluded types and chats, and hands it over only when
 * the user saves. The chats come from the main projection and are split into two columns: those
 * still available, filtered by the search, and those chosen. Every edit builds a new choice from
 * the current one, and the number of chosen chats is held against the account's limit. The
 * component stays mounted while closed, which is what keeps the draft.
 */
import { useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { nameMatcher } from '../../../shared/fold';
import { AvatarTelegram } from '../../foundation/avatars';
import {
  Archive,
  Bot,
  Channel,
  CircleCheck,
  ContactBook,
  GroupChat,
  type IconComponent,
  type IconProps,
  NotificationOff,
  User,
} from '../../foundation/icons';
import { type ItemAction, PickerDialog, Text, TwoColumnPicker } from '../../foundation/ui';
import { chatFromSummary } from '../../telegram/content';
import { useAllProjectionChats } from '../../telegram/data';
import { EntityRow, ROW_AVATAR_PX } from '../../telegram/pickers';
import { usePremiumLimit, usePremiumPromptStore } from '../../telegram/preferences';
import styles from './FolderChatPicker.module.css';
import {
  CHOICE_DESCRIPTIONS,
  type ChoiceMode,
  chatTagsFor,
  type FolderChatType,
  type FolderChoice,
  folderChatTypeOptions,
} from './folderForm';

interface FolderChatPickerProps {
  mode: ChoiceMode;
  /**
   * Has to remain the same object until the choice really changes, since the draft is tied to its
   * identity; an equal copy would discard unsaved edits.
   */
  open: boolean;
  /** The editor's current choice; when it changes, the picker resets to it. */
  saved: FolderChoice;
  onSave(choice: FolderChoice): void;
  onClose(): void;
}

const MODE_TEXTS = {
  include: {
    title: 'Include Chats',
    types: 'Include chat types',
    hint: 'Chats of the selected types will always appear in this folder.',
    chosen: 'Included chats',
  },
  exclude: {
    title: 'Exclude Chats',
    types: 'Exclude chat types',
    hint: 'Chats of the selected types will never appear in this folder.',
    chosen: 'Excluded chats',
  },
};

const TYPE_ICONS: Record<FolderChatType, IconComponent<IconProps>> = {
  contacts: ContactBook,
  'non-contacts': User,
  groups: GroupChat,
  channels: Channel,
  bots: Bot,
  muted: NotificationOff,
  read: CircleCheck,
  archived: Archive,
};

const idOf = (chat: Td.chat) => chat.id;
const titleOf = (chat: Td.chat) => chat.title || 'Untitled Chat';

const drawChat = (chat: Td.chat, action: ItemAction) => (
  <EntityRow
    avatar={<AvatarTelegram chat={chat} size={ROW_AVATAR_PX} />}
    name={titleOf(chat)}
    action={action}
  >
    <Text as="span" variant="details" color="tertiary">
      {chatTagsFor(chat).join(' · ')}
    </Text>
  </EntityRow>
);

/** Picks the types and chats that a folder includes or excludes. Unsaved choices are kept when it closes. */
export function FolderChatPicker({ mode, open, saved, onSave, onClose }: FolderChatPickerProps) {
  const texts = MODE_TEXTS[mode];
  const [search, setSearch] = useState('');
  // Remembers which saved choice the draft was started from.
  const [draft, setDraft] = useState({ from: saved, choice: saved });
  // A draft of an earlier saved choice is ignored during rendering, so no effect is needed to
  // reset it and no outdated choice is displayed in between.
  const choice = draft.from === saved ? draft.choice : saved;
  // Merges the patch into the choice on display, so changing the types keeps the chats and the
  // other way round.
  const change = (patch: Partial<FolderChoice>) => setDraft({ from: saved, choice: { ...choice, ...patch } });

  const limit = usePremiumLimit('chatsPerFolder').max;
  // The editor mounts a picker for both sides, so the chats are requested only by one that is
  // open.
  const { summaries, isLoading, error } = useAllProjectionChats('main', { enabled: open });
  // Looks up chosen ids for the right column. An id without a loaded chat is not displayed there,
  // but it remains in the draft, counts towards the limit and is saved.
  const chatsById = useMemo(
    () => new Map(summaries.map(chatFromSummary).map((chat) => [chat.id, chat])),
    [summaries],
  );
  const query = search.trim();
  // Leaves out the chosen chats, so a chat is never in both columns, and applies the search to the
  // rest.
  const available = useMemo(() => {
    const chosen = new Set(choice.chatIds);
    const matches = nameMatcher(query);
    return [...chatsById.values()].filter(({ id, title }) => !chosen.has(id) && matches(title));
  }, [chatsById, choice.chatIds, query]);

  const showLimit = () => usePremiumPromptStore.getState().show('chatsPerFolder');
  const add = ({ id }: Td.chat) => {
    // Keeps the ids unique; a repeated one would use up a place under the limit.
    if (choice.chatIds.includes(id)) return;
    // The limit itself may be reached: with a limit of 100, the 100th chat is added, while the
    // next one shows the prompt and leaves the draft alone.
    if (choice.chatIds.length >= limit) showLimit();
    else change({ chatIds: [...choice.chatIds, id] });
  };
  // Adds what the search currently matches, not every chat. The two lists don't overlap, so
  // joining them creates no duplicates.
  const addAll = () => {
    const union = [...choice.chatIds, ...available.map(idOf)];
    // Too many chats show the prompt but are still added as far as they fit. With a limit of 100,
    // 98 chosen and 5 available make 103; the 98 and the first 2 of the others are kept.
    if (union.length > limit) showLimit();
    change({ chatIds: union.slice(0, limit) });
  };
  // Types don't count towards the chat limit, so there is no check here.
  const toggleType = (key: FolderChatType) =>
    change({
      types: choice.types.includes(key)
        ? choice.types.filter((type) => type !== key)
        : [...choice.types, key],
    });
  // Clears the search but not the draft, so the picker reopens with the full list and the unsaved
  // choices.
  const close = () => {
    setSearch('');
    onClose();
  };

  // Some types may be offered for one mode only, so the options are filtered by it.
  const typeChips = folderChatTypeOptions
    .filter((option) => option.mode === mode)
    .map(({ key, label, tint }) => {
      const Icon = TYPE_ICONS[key];
      return (
        <button
          key={key}
          type="button"
          className={styles.chip}
          data-tint={tint}
          aria-pressed={choice.types.includes(key)}
          onClick={() => toggleType(key)}
        >
          <Icon size={18} />
          {label}
        </button>
      );
    });

  // Has to come after all hooks, which React needs in the same order on every render, open or not.
  if (!open) return null;
  return (
    <PickerDialog onClose={close} title={texts.title} description={CHOICE_DESCRIPTIONS[mode]}>
      <TwoColumnPicker
        title={texts.title}
        description={CHOICE_DESCRIPTIONS[mode]}
        headerSlot={
          <div className={styles.types}>
            <Text as="span" variant="body-small" weight="medium">
              {texts.types}
            </Text>
            <Text as="span" variant="details" color="tertiary">
              {texts.hint}
            </Text>
            <div className={styles.chips}>{typeChips}</div>
          </div>
        }
        availableLabel="Available chats"
        selectedLabel={texts.chosen}
        availableItems={available}
        selectedItems={choice.chatIds.flatMap((id) => chatsById.get(id) ?? [])}
        getItemKey={idOf}
        getItemName={titleOf}
        renderItem={drawChat}
        searchQuery={search}
        onSearchChange={setSearch}
        searchPlaceholder="Search chats..."
        onAddItem={add}
        onAddAll={addAll}
        onRemoveItem={({ id }) => change({ chatIds: choice.chatIds.filter((chosen) => chosen !== id) })}
        onRemoveAll={() => change({ chatIds: [] })}
        isSelectionDisabled={isLoading || error !== null}
        availableCountIncomplete={isLoading || error !== null}
        selectionError={error}
        virtualizeAvailableItems
        availableEmptyMessage={query ? 'No chats match this search.' : 'No chats available.'}
        selectedEmptyMessage="No chats selected yet."
        submitButtonLabel="Save"
        allowEmptySubmit
        onBack={close}
        onSubmit={() => {
          // Saving comes first. The parent then passes this choice back as the saved one, and the
          // picker starts its next draft from it.
          onSave(choice);
          close();
        }}
      />
    </PickerDialog>
  );
}
