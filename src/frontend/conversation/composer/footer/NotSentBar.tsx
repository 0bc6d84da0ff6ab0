/*
 * Offers a refused message back to the user, and asks before anything typed is thrown away. The
 * bar follows the draft's state and changes it only by dispatching; the question is a separate
 * dialog, opened by a non-null heading, which the bar for edits uses too.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { ConfirmDialog } from '../../../foundation/ui';
import { WaitingTextBar } from '../../../messages/reply';
import { type Draft, refusedMessage } from '../drafts';

/** The last message that was not sent, until the user puts it back into the draft or discards it. */
export function NotSentBar({ draft }: { draft: Draft }) {
  const refused = useStore(draft.state, refusedMessage);
  // The id of the message being asked about, not a mere flag, so the answer applies to that
  // message even if another one is refused meanwhile.
  const [discarded, setDiscarded] = useState<string | null>(null);
  return (
    <>
      {refused && (
        <WaitingTextBar
          heading="Not sent"
          text={refused.content.text || refused.files.map(({ fileName }) => fileName).join(', ')}
          onContinue={() => draft.dispatch({ type: 'returned', id: refused.id })}
          onDiscard={() => setDiscarded(refused.id)}
        />
      )}
      <DiscardDialog
        heading={discarded === null ? null : 'Discard this message?'}
        onDiscard={() => draft.dispatch({ type: 'confirmed', id: discarded! })}
        onClose={() => setDiscarded(null)}
      />
    </>
  );
}

interface DiscardDialogProps {
  /** Null while there is nothing to ask. */
  heading: string | null;
  onDiscard(): void;
  /**
   * Also runs after `onDiscard`. It must make the heading null, as the dialog keeps no open state
   * of its own.
   */
  onClose(): void;
}

export function DiscardDialog({ heading, onDiscard, onClose }: DiscardDialogProps) {
  return (
    <ConfirmDialog
      isOpen={heading !== null}
      heading={heading ?? undefined}
      message="What you have typed will be lost."
      confirmLabel="Discard"
      confirmVariant="danger"
      cancelLabel="Keep editing"
      onConfirm={() => {
        onDiscard();
        onClose();
      }}
      onClose={onClose}
    />
  );
}
