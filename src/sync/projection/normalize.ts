import { isRecord } from '../../shared/records';
import { normalizeInvitationStatus } from '../../shared/roles';
import type { OrgEntityType, OrgPatchEvent } from '../../shared/workspace-records';
import { recordTables } from './tables';

// Turns the payload of a change into a row. Payloads come as records or as their JSON text, with names in camel
// or in snake case. Values stay as received: the integrity hash is taken over them.

type Payload = Record<string, unknown>;
export type Row = Record<string, unknown>;

/** Parses JSON text; anything else, text that is no JSON included, stays what it is. */
export function decodeSyncPayload(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return value; // the first required field will be missed
  }
}

function requireSyncField<T>(value: T, field: string, entity: OrgEntityType): NonNullable<T> {
  if (value === null || value === undefined) {
    throw new Error(`Missing required field ${field} for ${entity} sync payload`);
  }
  return value;
}

const kindByTypeName: Readonly<Record<string, OrgEntityType>> = {
  Organization: 'organization',
  Subgroup: 'subgroup',
  GroupChat: 'group_chat',
  Membership: 'membership',
};

/** The kind of record that an event carries; the payload's own type name wins over the event's. */
export function entityTypeFromPayload(event: OrgPatchEvent): OrgEntityType {
  const { __typename: typeName } = recordOf(event.payload);
  return (typeof typeName === 'string' && kindByTypeName[typeName]) || event.entityType;
}

export function normalizeOrganizationPayload(payload: unknown, event: OrgPatchEvent): Row {
  const source = recordOf(payload);
  return {
    ...allFields(source, 'organization'),
    ...commonFields(source, event, 'organization', {
      id: ['id', 'organization_id', 'organizationId'],
      name: ['name'],
    }),
    avatarImage: firstPresent(source, ['avatarImageUrl', 'avatarImage', 'avatar_image']),
    quickLinks: normalizeQuickLinks(firstPresent(source, ['quickLinks', 'quick_links'])),
    hasQuickLinks: 'quickLinks' in source || 'quick_links' in source,
  };
}

export function normalizeSubgroupPayload(payload: unknown, orgId: string, event: OrgPatchEvent): Row {
  const source = recordOf(payload);
  return {
    ...allFields(source, 'subgroup'),
    ...commonFields(source, event, 'subgroup', { id: ['id', 'subgroup_id', 'subgroupId'], name: ['name'] }),
    organizationId: organizationOf(source, orgId),
    avatarImage: firstPresent(source, ['avatarImage', 'avatar_image']),
  };
}

export function normalizeGroupChatPayload(payload: unknown, orgId: string, event: OrgPatchEvent): Row {
  const source = recordOf(payload);
  return {
    ...allFields(source, 'group_chat'),
    ...commonFields(source, event, 'group_chat', {
      id: ['id', 'groupChatId', 'group_chat_id'],
      telegramChatId: ['telegramChatId', 'telegram_chat_id'],
      onboardedByOrgId: ['onboardedByOrgId', 'onboarded_by_org_id'],
      onboardedByUserId: ['onboardedByUserId', 'onboarded_by_user_id'],
      type: ['type', 'chat_type'],
    }),
    organizationId: organizationOf(source, orgId),
  };
}

export function normalizeMembershipPayload(payload: unknown, orgId: string, event: OrgPatchEvent): Row {
  const source = recordOf(payload);
  const telegramUserId = firstPresent(source, ['telegramUserId', 'telegram_user_id']);
  const entityId = firstPresent(source, ['entityId', 'entity_id']) ?? entityIdByType(source);
  const entityType =
    firstPresent(source, ['entityType', 'entity_type', 'type']) ??
    (source.subgroupId || source.subgroup_id ? 'subgroup' : 'organization');
  const builtId = entityId && telegramUserId ? `${entityId}:${telegramUserId}` : null;
  const status = firstPresent(source, ['invitationStatus', 'invitation_status']);
  return {
    ...allFields(source, 'membership'),
    ...commonFields({ ...source, id: source.id ?? builtId, entityId, telegramUserId }, event, 'membership', {
      id: ['id'],
      entityId: ['entityId'],
      telegramUserId: ['telegramUserId'],
      role: ['role'],
    }),
    organizationId: organizationOf(source, orgId),
    entityType,
    // Only a workspace invites; whoever is in a subgroup has accepted already.
    invitationStatus: entityType === 'organization' ? normalizeInvitationStatus(status) : 'accepted',
  };
}

/** The JSON text of a list of quick links with its keys in a fixed order; null for anything but a list. */
function normalizeQuickLinks(value: unknown): string | null {
  const links = decodeSyncPayload(value);
  if (!Array.isArray(links)) return null;
  return JSON.stringify(
    links.filter(isRecord).map((link) => ({
      id: link.id,
      displayText: link.displayText ?? link.display_text ?? '',
      url: link.url,
      description: link.description ?? null,
      iconType: link.iconType ?? link.icon_type ?? null,
      iconValue: link.iconValue ?? link.icon_value ?? null,
    })),
  );
}

const snakeNames = new Map(
  Object.values(recordTables)
    .flatMap(({ columns }) => columns)
    .map((field) => [field, field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)]),
);

function recordOf(payload: unknown): Payload {
  const decoded = decodeSyncPayload(payload);
  return isRecord(decoded) ? decoded : {};
}

function firstPresent(source: Payload, names: readonly string[]): unknown {
  for (const name of names) {
    const value = source[name];
    if (value !== null && value !== undefined) return value;
  }
  return null;
}

/** The required fields, each by the names that it may have, with the revision and the status. */
function commonFields(
  source: Payload,
  event: OrgPatchEvent,
  entity: OrgEntityType,
  required: Readonly<Record<string, readonly string[]>>,
): Row {
  const row: Row = { rev: String(source.rev ?? event.cursor ?? ''), status: source.status ?? 'active' };
  for (const field in required) {
    row[field] = requireSyncField(firstPresent(source, required[field] as string[]), field, entity);
  }
  return row;
}

/** The record's fields by either of their names; null where the payload has none. */
function allFields(source: Payload, entity: OrgEntityType): Row {
  const row: Row = {};
  for (const field of recordTables[entity].columns)
    row[field] = source[field] ?? source[snakeNames.get(field) as string] ?? null;
  return row;
}

const organizationOf = (source: Payload, orgId: string) =>
  firstPresent(source, ['organizationId', 'organization_id']) ?? orgId;

const entityIdByType = (source: Payload) =>
  firstPresent(
    source,
    source.type === 'organization' ? ['organizationId', 'organization_id'] : ['subgroupId', 'subgroup_id'],
  );
