/*
 * Reduces a contact to a single state by testing the gravest condition first, and derives from
 * that state whether the contact can be reached at all. A deleted account hides a block, and a
 * block hides limited or private visibility.
 */
import type { ContactRecord } from '../../../shared/contact-records';
import type { NameMap } from './wording';

/** The most important thing to know about who can see or reach a contact. */
export type ContactAccessState =
  | { kind: 'deleted' | 'private' | 'none' }
  | { kind: 'blocked'; blockedViewer: boolean; ownerName: string | null }
  | { kind: 'limited'; count: number };

export function contactAccessState(
  contact: ContactRecord,
  viewerId: string | null,
  names: NameMap,
): ContactAccessState {
  if (contact.telegramAccountState === 'deleted') return { kind: 'deleted' };
  const blocked = contact.includedPeople.find((person) => person.telegramState === 'blocked');
  if (blocked) {
    const blockedViewer = blocked.telegramUserId === viewerId;
    // Null both when the viewer is the one blocked and when the name is not known, so
    // `blockedViewer` has to be checked first.
    const ownerName = blockedViewer ? null : (names.get(blocked.telegramUserId) ?? null);
    return { kind: 'blocked', blockedViewer, ownerName };
  }
  if (contact.visibilityMode === 'limited') return { kind: 'limited', count: contact.accessCount };
  return { kind: contact.visibilityMode === 'private' ? 'private' : 'none' };
}

export function isContactUnreachable({ kind }: ContactAccessState): boolean {
  return kind === 'deleted' || kind === 'blocked';
}

/** The colleagues who know this person on Telegram. */
export function knownByUserIds(contact: ContactRecord): string[] {
  // `??` falls back only when the list is absent; an empty list is an answer in itself and stays
  // empty.
  return (
    contact.knownByUserIds ??
    contact.includedPeople.filter((person) => person.hasImportedAccess).map((person) => person.telegramUserId)
  );
}
