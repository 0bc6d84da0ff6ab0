import { useState } from 'react';
import { errorMessage } from '../../../shared/error-text';
import { fullName } from '../../foundation/format';
import { useAsyncAction } from '../../foundation/kit';
import { Dialog, FieldInput } from '../../foundation/ui';
import { invokeSetChatMemberTag } from '../../telegram/data';
import type { GroupMember } from '../group-data';

/** In UTF-16 code units. */
const MEMBER_TAG_MAX_LENGTH = 16;

interface EditMemberTagViewProps {
  chatId: number;
  member: GroupMember;
  /** Telegram has accepted the tag; an empty one removes it. */
  onSaved(tag: string): void;
  onCancel(): void;
}

export function EditMemberTagView({ chatId, member, onSaved, onCancel }: EditMemberTagViewProps) {
  // Undefined until typed in: an untouched tag is not sent, since another administrator may have changed it.
  const [typed, setTyped] = useState<string>();
  const tag = typed ?? member.tag;
  const save = useAsyncAction(() => invokeSetChatMemberTag(chatId, member.user.id, tag), {
    onSuccess: () => onSaved(tag),
    describeError: (error) => errorMessage(error) || 'Failed to set tag',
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
          setTyped(event.target.value.slice(0, MEMBER_TAG_MAX_LENGTH));
          save.setError(null);
        }}
      />
    </Dialog>
  );
}
