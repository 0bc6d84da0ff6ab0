/*
 * Turns a feed item into one English sentence. If the item has an event, the sentence is built
 * from its actor, its deed and its target; otherwise the kind of the changed record decides the
 * wording. Names are read from the maps passed in and nothing is loaded here, so a sentence
 * improves when the caller renders again with more names. Where a name or field is absent, general
 * words take its place.
 */
import { formatDate, joinNames } from '../../foundation/format';
import { roleLabel } from '../../workspace-kit/permissions';
import {
  type ActivityFeedItem,
  type Fields,
  firstTextField,
  recordIdOf,
  withoutPrefix,
} from './activityItems';

/** The names used in the sentences. The ids have no prefix. */
export interface ActivityNames {
  /**
   * `useActivityNames` leaves an id out until its lookup is answered, and maps one that could not
   * be found to a placeholder.
   */
  userNames: ReadonlyMap<string, string>;
  subgroupNames: ReadonlyMap<string, string>;
  /** By the id of the workspace's chat record. */
  chatNames: ReadonlyMap<string, string>;
  orgName: string;
  /**
   * The sentences use only who onboarded a chat. The Telegram id serves to look up its title.
   */
  groupChatsById: ReadonlyMap<string, { telegramChatId?: string; onboardedByUserId?: string }>;
}

const DELETED_SUBGROUP = 'a deleted subgroup';
/**
 * A map has no inherited keys, so an action named `constructor` finds nothing, where a plain
 * object would return a function.
 */
const table = (rows: Record<string, string>): ReadonlyMap<string, string> => new Map(Object.entries(rows));

/**
 * Consulted only for events whose origin is `system`. Other ids of that origin read as plain
 * `System`.
 */
const systemActors = table({
  'system:member-departure': 'System (member departure)',
  'system:subgroup-delete': 'System (subgroup deletion)',
});

/**
 * The words between actor and target. `deedOf` words some actions itself before it looks here, and
 * an action without a row becomes `updated`.
 */
const verbs = table({
  renamed: 'renamed',
  archived: 'archived',
  restored: 'restored',
  created: 'created',
  deleted: 'deleted',
  onboarded: 'added',
  removed: 'removed',
  invited: 'invited',
  added: 'added',
  classification_changed: 'changed the classification of',
  contact_imported: 'imported',
  contact_updated: 'updated',
  contact_deleted: 'deleted',
  member_departed: 'removed member access to',
  access_changed: 'changed access to',
  access_removed_by_self: 'removed their access to',
  ownership_transferred: 'transferred ownership of',
  ownership_inherited: 'reassigned ownership of',
  attributes_changed: 'updated the attributes of',
  add_note: 'added a note to',
  update_note: 'updated a note on',
  delete_note: 'deleted a note from',
});

/**
 * These follow the contact's name and a colon, as in `A contact: was edited`, for records without
 * an event. Contact events use `verbs` instead.
 */
const contactChanges = table({
  contact_imported: 'was imported',
  contact_updated: 'was edited',
  access_changed: 'access changed',
  ownership_transferred: 'ownership was transferred',
  ownership_inherited: 'ownership was reassigned',
  contact_deleted: 'was deleted',
});

/**
 * Prefers the full name, then the username with `@`. Both spellings of a field work, so a
 * `first_name` of Noor and a `last_name` of Dahl give `Noor Dahl`. A null user spreads to an empty
 * object and ends as `Unknown user` with an id or `Someone` without one.
 */
export function activityActorName(user: object | null, id: string | null): string {
  const field = (name: string) => firstTextField({ ...user }, name) ?? '';
  const fullName = joinNames(field('firstName'), field('lastName'));
  if (fullName) return fullName;
  if (field('username')) return `@${field('username')}`;
  return id ? 'Unknown user' : 'Someone';
}

const activityRoleLabel = (role: string | undefined) => roleLabel(role) || 'role';

export const formatActivityTime = (tsMs: number) => formatDate(tsMs, 'dayMonthTime');

/**
 * Subgroup names are not needed, because an event carries its own.
 */
type EventNames = Pick<ActivityNames, 'userNames' | 'chatNames'>;

/**
 * The system origin is tested first, since its ids name no user. Otherwise an id without a known
 * name gives `User 3`, and no id gives `Someone`.
 */
function actorOf(event: Fields, { userNames }: EventNames): string {
  const id = firstTextField(event, 'actorId') ?? '';
  if (event.origin === 'system') return systemActors.get(id) ?? 'System';
  return userNames.get(id) ?? (id ? `User ${id}` : 'Someone');
}

function targetOf(event: Fields, { userNames, chatNames }: EventNames): string {
  const { category } = event;
  const id = firstTextField(event, 'targetId') ?? '';
  // `group_chat#c` is looked up as `c`. For other categories the result is false, hence the `||`
  // below: the event's own `targetName` comes next, then `contact (5)` with an id or `a contact`
  // without.
  const known =
    category === 'member' ? userNames.get(id) : category === 'chat' && chatNames.get(withoutPrefix(id));
  return known || firstTextField(event, 'targetName') || (id ? `${category} (${id})` : `a ${category}`);
}

/**
 * Actions with a sentence of their own are tested first, since the general form at the end accepts
 * any action.
 */
function deedOf(event: Fields, target: string): string {
  const action = firstTextField(event, 'action') ?? '';
  const role = firstTextField(event, 'role');
  const subgroup = firstTextField(event, 'subgroupName') ?? DELETED_SUBGROUP;
  // Brings its own leading space, so a sentence without a subgroup needs no special case: ` from
  // Crew`, ` in Crew` or nothing.
  const place = event.subgroupId ? ` ${action === 'removed' ? 'from' : 'in'} ${subgroup}` : '';

  if (action === 'left') return `left ${event.subgroupId ? subgroup : 'the workspace'}`;
  // Has to come before the general form, which would say `added Ben in Crew` and leave out the
  // role.
  if (action === 'added' && place && role === 'team_lead') return `assigned ${target} as Team Lead${place}`;
  if (action === 'subgroup_added') return `added ${target} to ${subgroup}`;
  if (action === 'subgroup_removed') return `removed ${target} from ${subgroup}`;
  // Limited to members. For a contact the action goes on to `verbs` and reads `transferred
  // ownership of`.
  if (action === 'ownership_transferred' && event.category === 'member')
    return `transferred workspace ownership to ${target}`;
  if (action === 'role_changed') return `changed ${target}'s role to ${roleLabel(role ?? 'member')}${place}`;
  if (action === 'invitation_accepted') return 'accepted the workspace invitation';
  if (action === 'invitation_declined') return 'declined the workspace invitation';
  return `${verbs.get(action) ?? 'updated'} ${target}${place}`;
}

function describeActivityEvent(event: Fields, names: EventNames): string {
  return `${actorOf(event, names)} ${deedOf(event, targetOf(event, names))}`;
}

/** Describes the item's event or, without one, the record that was changed. */
export function describeActivityEntry(item: ActivityFeedItem, names: ActivityNames): string {
  const { payload } = item;
  if (payload.activityEvent) return describeActivityEvent(payload.activityEvent, names);
  const field = (...fieldNames: string[]) => firstTextField(payload, ...fieldNames);
  const userName = (userId = '') => names.userNames.get(userId);
  // An absent id becomes empty text, so `withoutPrefix` still gets a string. `subgroup#s` is
  // looked up as `s`.
  const subgroupName = (subgroupId = '') =>
    names.subgroupNames.get(withoutPrefix(subgroupId)) ?? DELETED_SUBGROUP;
  const id = recordIdOf(item);
  const isRemoved = payload.status === 'removed';

  switch (item.entityType) {
    case 'subgroup': {
      // Takes the onboarding user from the record, then from the chat with the same id, and only
      // then the creator.
      const actorId =
        field('onboardedByUserId') ??
        names.groupChatsById.get(id)?.onboardedByUserId ??
        field('creatorTelegramId');
      // The record's own name comes first, so a subgroup that is no longer listed can still be
      // named.
      const name = field('name') ?? subgroupName(field('id', 'subgroupId') ?? id);
      return `${userName(actorId) ?? 'Someone'} ${isRemoved ? 'removed subgroup' : 'updated subgroup'} ${name}`;
    }
    case 'group_chat':
      return `${names.chatNames.get(id) ?? 'Unknown chat'} ${isRemoved ? 'was removed from the workspace' : 'was updated'}`;
    case 'membership': {
      const member = userName(field('telegramUserId')) ?? 'Unknown user';
      // Subgroup and workspace memberships share this type, and the kind is stored under either of
      // two field names. `subgroup` with the id `subgroup#s` gives `Crew`; any other kind is taken
      // as the workspace.
      const place =
        field('entityType', 'type') === 'subgroup'
          ? subgroupName(field('entityId', 'subgroupId'))
          : names.orgName;
      return isRemoved
        ? `${member} was removed from ${place}`
        : `${member} is now ${activityRoleLabel(field('role'))} in ${place}`;
    }
    case 'contact':
      return `${field('contactName') ?? 'A contact'}: ${contactChanges.get(field('eventType') ?? '') ?? 'was updated'}`;
    case 'organization':
      return 'Workspace details were updated';
    case 'quick_link': {
      // Only these two operations double as words. Any other, such as `UPSERT`, reads `added`.
      const verb = item.op === 'deleted' || item.op === 'edited' ? item.op : 'added';
      return `${field('actorName') ?? 'Someone'} ${verb} quick link ${field('displayText') ?? 'a link'}`;
    }
    default:
      return `${item.entityType} changed`;
  }
}
