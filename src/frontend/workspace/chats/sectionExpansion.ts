/** Which sections of a workspace's chats the user has collapsed; a section without a flag is expanded. */

import { parseRecord } from '../../../shared/records';
import { logFailure } from '../../foundation/observability';

const storageKey = (orgId: string) => `zulvo.orgChats.expanded.${orgId}.org-chats-grid`;

export function readExpansion(orgId: string): Record<string, unknown> {
  return parseRecord(localStorage.getItem(storageKey(orgId))) ?? {};
}

export function storeExpansion(orgId: string, flags: Record<string, unknown>): void {
  try {
    localStorage.setItem(storageKey(orgId), JSON.stringify(flags));
  } catch (error) {
    logFailure('Could not store the expanded sections:', error);
  }
}
