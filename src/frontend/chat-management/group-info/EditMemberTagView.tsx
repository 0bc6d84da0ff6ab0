/*
 * Edits one member's tag in a small dialog. The field shows the typed text, or the member's
 * present tag while nothing was typed, and that same value goes to Telegram on submit. Submitting
 * an untouched field only cancels.
 */
import { useState } from 'react';
import { fullName } from '../../foundation/format';
import { Dialog, FieldInput } from '../../foundation/ui';
import { invokeSetChatMemberTag } from '../../telegram/data';
import { useTelegramAction } from '../../telegram/dialogs';
import { type GroupMember, MEMBER_TAG_MAX_LENGTH } from '../group-data';

interface EditMemberTagViewProps {
  chatId: number;
  member: GroupMember;
  /** Called when Telegram has accepted the tag; an empty one removes it. */
  onSaved(tag: string): void;
  onCancel(): void;
}

export function EditMemberTagView({ chatId, member, onSaved, onCancel }: EditMemberTagViewProps) {
  // Undefined until the user types: an untouched tag is not sent, since it may have changed elsewhere.
  const [typed, setTyped] = useState<string>();
  // With `??` a cleared field stays '', which removes the tag; `||` would bring the old tag back
  // as soon as the last letter was deleted.
  const tag = typed ?? member.tag;
  const save = useTelegramAction(() => invokeSetChatMemberTag(chatId, member.user.id, tag), {
    done: 'Tag saved',
    failed: "Couldn't save the tag",
    onSuccess: () => onSaved(tag),
  });

  return (
    <Dialog
      isOpen
      size="sm"
      title="Edit Tag"
      description={
        <>
          Set a custom tag for <strong>{fullName(member.user)}</strong>. Visible next to their name.
        </>
      }
      busy={save.busy}
      holdWhileBusy
      onSubmit={typed === undefined ? onCancel : save.run}
      onClose={onCancel}
    >
      <FieldInput
        fullWidth
        autoFocus
        aria-label="Tag"
        placeholder="e.g. moderator"
        maxLength={MEMBER_TAG_MAX_LENGTH}
        value={tag}
        error={save.error}
        onChange={(event) => {
          setTyped(event.target.value);
          // The error was about the text before this change, so it goes with the next keystroke.
          save.setError(null);
        }}
      />
    </Dialog>
  );
}
