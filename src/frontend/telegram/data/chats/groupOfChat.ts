import type * as Td from 'tdlib-types';
import { chatProjectionClient } from '../../../foundation/clients';
import { parseRawJson } from '../calls/parseRawJson';

/**
 * Functions to read and watch the mirror's row of a chat's basic group or supergroup; null for other chats.
 */
export function groupOfChat({ type }: Pick<Td.chat, 'type'>) {
  if (type._ === 'chatTypeSupergroup') {
    const supergroupId = String(type.supergroup_id);
    const read = () => chatProjectionClient.getSupergroup({ supergroupId });
    return { interest: { supergroupsChanged: supergroupId }, read };
  }
  if (type._ !== 'chatTypeBasicGroup') return null;
  const basicGroupId = String(type.basic_group_id);
  const read = () => chatProjectionClient.getBasicGroup({ basicGroupId });
  return { interest: { basicGroupsChanged: basicGroupId }, read };
}

/** The id of the supergroup that a basic group was upgraded to; undefined if it was not. */
export const successorIdOf = (row: { rawJson: string | null } | null | undefined) =>
  parseRawJson<Td.basicGroup>(row?.rawJson)?.upgraded_to_supergroup_id || undefined;

/** The id of the chat's basic group or supergroup; the other one is false. */
export function groupIdsOf({ type }: Pick<Td.chat, 'type'>) {
  return {
    supergroupId: type._ === 'chatTypeSupergroup' && type.supergroup_id,
    basicGroupId: type._ === 'chatTypeBasicGroup' && type.basic_group_id,
  };
}
