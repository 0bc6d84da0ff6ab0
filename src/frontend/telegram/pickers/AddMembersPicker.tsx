/*
 * Lets the user pick people in two columns, either from a given list or from Telegram contacts
 * joined by search results. The search text from `useSelection` loses its leading "@", then drives
 * both the remote search and the local name filter. A memo merges the sources, takes out people
 * who are already in the target and hands the lists to `TwoColumnPicker`. Selection and submission
 * state stay in `useSelection`.
 */
import { useEffect, useMemo } from 'react';
import { AvatarTelegram } from '../../foundation/avatars';
import { usernameOf } from '../../foundation/format';
import { useFollow } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { type ItemAction, Text, TwoColumnPicker } from '../../foundation/ui';
import { hydrateUsers, invokeOrThrow } from '../data';
import { EntityRow, ROW_AVATAR_PX } from './EntityRow';
import { hasUserIdKey, type MemberItem, memberMatcher, memberName } from './memberItems';
import { type PeopleSearchOptions, usePeopleSearch } from './usePeopleSearch';
import { itemKey, type PickerProps, useSelection } from './useSelection';

export interface AddMembersPickerProps
  extends PickerProps<MemberItem>,
    Pick<PeopleSearchOptions, 'searchColleagues'> {
  /** Already in the target: shown, but not selectable. */
  existingMembers?: readonly MemberItem[];
  /** Already in the target: hidden. */
  existingMemberIds?: ReadonlyArray<string | number | null | undefined>;
  /** Offers only these users, instead of the contacts and search results. */
  allowedUsers?: readonly MemberItem[];
  /** `allowedUsers` are still loading: those already loaded can be selected, but not all at once. */
  isLoadingUsers?: boolean;
  initialSelectedMembers?: readonly MemberItem[];
}

/**
 * One shared array as the default: a new `[]` on each render would change the dependencies of the
 * memo below and make it run again each time.
 */
const NOBODY: readonly never[] = [];

/** Picks Telegram users. */
export function AddMembersPicker({
  existingMembers = NOBODY,
  existingMemberIds = NOBODY,
  allowedUsers,
  isLoadingUsers = false,
  searchColleagues,
  initialSelectedMembers,
  onSubmit,
  onBack,
  title = 'Add Members',
  description = 'Search and select members to add to your workspace',
  submitButtonLabel = 'Add Selected Members',
  submittingLabel = submitButtonLabel,
  isSubmitDisabled = false,
  ...passedOn
}: AddMembersPickerProps) {
  const { add, pickerProps } = useSelection(initialSelectedMembers, {
    title,
    onSubmit,
    onBack,
  });
  // People paste usernames with the "@".
  const typed = pickerProps.searchQuery.trim().replace(/^@/, '');

  const contacts = useContacts(!allowedUsers);
  const search = usePeopleSearch(typed, { enabled: !allowedUsers, searchColleagues });
  // A given list replaces the contacts even when it is empty, since `??` skips only null and
  // undefined. Until the contacts arrive, the list is empty.
  const source = allowedUsers ?? contacts.value ?? NOBODY;

  const { available, existing } = useMemo(() => {
    const matches = memberMatcher(typed);
    const isListed = (member: MemberItem) => hasUserIdKey(member) && matches(member);
    // Built anew in each run because `isNew` also writes to it: `add` returns the set, which is
    // truthy, so the first member with a key passes and later ones with that key are dropped.
    const taken = new Set([...existingMembers.map(itemKey), ...existingMemberIds.map(String)]);
    // Removes duplicates: contacts take precedence over search results.
    const isNew = (member: MemberItem) => !taken.has(itemKey(member)) && taken.add(itemKey(member));
    // Contacts must come before the search results for them to win. Only the source is filtered by
    // name here; the results already belong to the typed text. `existingMemberIds` hides people
    // without listing them, while `existingMembers` also fills `existing`.
    return {
      available: [...source.filter(isListed), ...search.people].filter(isNew),
      existing: existingMembers.filter(isListed),
    };
  }, [source, search.people, existingMembers, existingMemberIds, typed]);

  const isLoading = contacts.loading || search.isLoading;
  // While allowed users load, `onAddAll` is undefined, because adding all would take only the part
  // loaded so far. Otherwise it adds `available`, which means just the matches when a text is
  // typed.
  return (
    <TwoColumnPicker
      {...passedOn}
      {...pickerProps}
      title={title}
      description={description}
      submitButtonLabel={pickerProps.isSubmitting ? submittingLabel : submitButtonLabel}
      availableItems={available}
      existingItems={existing}
      getItemName={memberName}
      renderItem={renderMember}
      onAddAll={isLoadingUsers ? undefined : () => add(available)}
      availableLabel="Available Members"
      selectedLabel="Selected Members"
      searchPlaceholder="Search members"
      availableCountIncomplete={isLoading || isLoadingUsers || (!allowedUsers && typed !== '')}
      isSearching={contacts.loading || search.isSearching}
      isSubmitDisabled={isSubmitDisabled}
      availableEmptyMessage={emptyMessage(contacts.loading || isLoadingUsers, search.isLoading, typed)}
      selectedEmptyMessage="Select members to add them"
    />
  );
}

/**
 * Reads the ids of the contacts and turns them into users. When not enabled, the key is null
 * instead of 'contacts'.
 */
function useContacts(enabled: boolean) {
  const contacts = useFollow(enabled ? 'contacts' : null, {
    read: async () => hydrateUsers((await invokeOrThrow('getContacts')).user_ids),
  });
  // In an effect, so that a failure is logged once per error and not on each render.
  useEffect(() => {
    if (contacts.error) logFailure('Failed to load contacts:', contacts.error);
  }, [contacts.error]);
  return contacts;
}

/**
 * The order decides: loading contacts hides the search state, and the final texts appear only when
 * neither is running.
 */
function emptyMessage(isLoadingContacts: boolean, isSearching: boolean, typed: string): string {
  if (isLoadingContacts) return 'Loading members...';
  if (isSearching) return 'Searching...';
  return typed ? 'No members found' : 'No available members';
}

/**
 * Needs nothing from the component, so it stays outside and keeps the same identity between
 * renders. A member without a status counts as not online.
 */
function renderMember(member: MemberItem, action: ItemAction) {
  const username = usernameOf(member);
  return (
    <EntityRow
      avatar={<AvatarTelegram user={member} size={ROW_AVATAR_PX} />}
      isOnline={member.status?._ === 'userStatusOnline'}
      name={memberName(member)}
      action={action}
    >
      <Text variant="details" color={username ? 'secondary' : 'tertiary'} truncate>
        {username ? `@${username}` : 'No username'}
      </Text>
    </EntityRow>
  );
}
