/*
 * Turns a contact's access state into one small badge, or into nothing for the kind `none`.
 */
import { Badge } from '../../foundation/ui';
import type { ContactAccessState } from '../model';

export function ContactStatePill({
  state,
  compact = false,
}: {
  state: ContactAccessState;
  /**
   * Shortens the private and limited badges; the other two read the same either way.
   */
  compact?: boolean;
}) {
  switch (state.kind) {
    case 'private':
      return (
        <Badge size="sm" variant="primary">
          {compact ? '🔒' : '🔒 Only you'}
        </Badge>
      );
    case 'limited':
      return (
        <Badge size="sm" variant="primary">
          {compact ? 'Limited' : `Limited access · ${state.count} people`}
        </Badge>
      );
    case 'deleted':
      return (
        <Badge size="sm" variant="neutral">
          Account deleted
        </Badge>
      );
    // `blockedViewer` gives the direction of the block. Without it the owner is named, or called
    // “the owner” when the name is missing.
    case 'blocked':
      return (
        <Badge size="sm" variant="error">
          {state.blockedViewer ? 'Blocked you' : `Blocked ${state.ownerName ?? 'the owner'}`}
        </Badge>
      );
    case 'none':
      return null;
  }
}
