/*
 * Lets the user select from chats that the caller supplies; nothing is fetched here. The search
 * text held by `useSelection` filters both the available and the existing chats by their displayed
 * title, and `TwoColumnPicker` shows the result. Roles and subgroup names are looked up by chat id
 * only when a row is drawn, so they do not affect the filtering.
 */
import { useMemo } from 'react';
import { nameMatcher } from '../../../shared/fold';
import { AvatarTelegram } from '../../foundation/avatars';
import { type ItemAction, RoleTag, type RoleTagVariant, TwoColumnPicker } from '../../foundation/ui';
import { EntityRow, ROW_AVATAR_PX } from './EntityRow';
import { type PickerProps, useSelection } from './useSelection';

/** The fields of a chat that the picker uses. */
export interface ChatItem {
  id: number;
  title?: string | null;
}

export type TelegramRole = 'owner' | 'admin' | 'member';

export interface ImportChatsPickerProps<Chat extends ChatItem> extends PickerProps<Chat> {
  availableChats: readonly Chat[];
  /** Already in the target: shown, but not selectable. */
  existingChats?: readonly Chat[];
  initialSelectedChats?: readonly Chat[];
  /**
   * While true, nothing can be selected, the count is marked as incomplete and an empty list shows
   * a loading text.
   */
  isLoading?: boolean;
  availableLabel?: string;
  selectedLabel?: string;
  /** The name of a chat's subgroup, by chat id. */
  subgroupLabels?: ReadonlyMap<number, string>;
  /** The user's role in a chat, by chat id. */
  telegramRoles?: ReadonlyMap<number, TelegramRole>;
}

/**
 * Keeps the default for `existingChats` identical between renders, so that the memo below is not
 * recomputed needlessly.
 */
const NO_CHATS: readonly never[] = [];

/**
 * Anything but owner or admin, null included, gets the member tag.
 */
function telegramRoleTagVariant(role: string | null | undefined): RoleTagVariant {
  return role === 'owner' || role === 'admin' ? `telegram-${role}` : 'telegram-member';
}

/**
 * A title of only spaces counts as missing: id 42 with title " " gives "Undiscovered Chat 42". A
 * real title is returned untrimmed.
 */
function chatTitle({ id, title }: ChatItem): string {
  if (title?.trim()) return title;
  return Number.isFinite(id) ? `Undiscovered Chat ${id}` : 'Undiscovered Chat';
}

/** Selects Telegram chats from the given ones. */
export function ImportChatsPicker<Chat extends ChatItem>({
  availableChats,
  existingChats = NO_CHATS,
  initialSelectedChats,
  onSubmit,
  onBack,
  isLoading = false,
  title = 'Import Chats',
  description = 'Select chats to add to your workspace',
  availableLabel = 'Available Chats',
  selectedLabel = 'Your Chats',
  submitButtonLabel = 'Add Chats',
  submittingLabel = submitButtonLabel,
  subgroupLabels,
  telegramRoles,
  ...passedOn
}: ImportChatsPickerProps<Chat>) {
  const { add, pickerProps } = useSelection(initialSelectedChats, { title, onSubmit, onBack });
  const text = pickerProps.searchQuery.trim();

  const { available, existing } = useMemo(() => {
    const matches = nameMatcher(text);
    // Matches the displayed title, so chats without a title are found by their substitute name. A
    // chat without a finite id is left out of both lists.
    const isListed = (chat: Chat) => Number.isFinite(chat.id) && matches(chatTitle(chat));
    // Taken from all existing chats, before the text filter, so a chat that is already in the
    // target never shows up as available.
    const existingIds = new Set(existingChats.map((chat) => chat.id));
    return {
      available: availableChats.filter((chat) => !existingIds.has(chat.id) && isListed(chat)),
      existing: existingChats.filter(isListed),
    };
  }, [availableChats, existingChats, text]);

  // The tags are passed only if there is a role or a subgroup. An empty fragment would still be
  // truthy, and `EntityRow` would then draw an empty details line.
  const renderChat = (chat: Chat, action: ItemAction) => {
    const role = telegramRoles?.get(chat.id);
    const subgroup = subgroupLabels?.get(chat.id);
    return (
      <EntityRow
        avatar={<AvatarTelegram chat_id={chat.id} size={ROW_AVATAR_PX} />}
        name={chatTitle(chat)}
        action={action}
      >
        {(role || subgroup) && (
          <>
            {role && <RoleTag variant={telegramRoleTagVariant(role)} />}
            {subgroup && <RoleTag label={subgroup} />}
          </>
        )}
      </EntityRow>
    );
  };

  // Shown only when loading is over; tells a search without matches from an empty list.
  const idleMessage = text ? 'No chats found' : 'No available chats';
  // The props written out after the two spreads override fields of the same name in them.
  // `onAddAll` adds only the chats that match the current search.
  return (
    <TwoColumnPicker
      {...passedOn}
      {...pickerProps}
      title={title}
      description={description}
      availableLabel={availableLabel}
      selectedLabel={selectedLabel}
      submitButtonLabel={pickerProps.isSubmitting ? submittingLabel : submitButtonLabel}
      availableItems={available}
      existingItems={existing}
      getItemName={chatTitle}
      renderItem={renderChat}
      onAddAll={() => add(available)}
      searchPlaceholder="Search chats"
      availableCountIncomplete={isLoading}
      isSelectionDisabled={isLoading}
      availableEmptyMessage={isLoading ? 'Loading your Telegram chats...' : idleMessage}
      selectedEmptyMessage="Select chats to add them"
    />
  );
}
