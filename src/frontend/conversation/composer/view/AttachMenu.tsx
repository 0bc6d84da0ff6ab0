/*
 * Renders the attach button's menu and, beside it, the poll dialog that one of its entries opens.
 * A chosen file goes into the draft through attachChosenFile, while a submitted poll goes straight
 * to the sender. The only state kept here is whether the dialog is open; what the user may attach
 * or create arrives in the props.
 */
import { memo, useState } from 'react';
import { Attach, ImageIcon, Poll } from '../../../foundation/icons';
import { logFailureAs } from '../../../foundation/observability';
import { BasicMenu, type BasicMenuItem } from '../../../foundation/ui';
import type { PollCreationCapability } from '../../../telegram/content';
import { attachChosenFile } from '../attachments';
import type { Draft } from '../drafts';
import { CreatePollDialog } from '../poll';
import type { ComposerSender } from '../sending';

interface AttachMenuProps {
  draft: Draft;
  canAttachFiles: boolean;
  pollAvailability: PollCreationCapability;
  sender: ComposerSender;
  /** Called when the user has chosen a file or cancelled. */
  onFileChosen(): void;
}

/** The attachment menu, and the poll dialog that it opens. */
export const AttachMenu = memo(function AttachMenu({
  draft,
  canAttachFiles,
  pollAvailability,
  sender,
  onFileChosen,
}: AttachMenuProps) {
  const [isCreatingPoll, setIsCreatingPoll] = useState(false);
  const { visible, canCreate, disabledReason, forceAnonymous } = pollAvailability;

  const items: BasicMenuItem[] = [
    {
      label: 'Media & Document',
      icon: <ImageIcon />,
      disabled: !canAttachFiles,
      // The failure is caught and logged before finally, so onFileChosen runs after a success and
      // a failure alike.
      onClick: () =>
        attachChosenFile(draft).catch(logFailureAs('Error attaching a file:')).finally(onFileChosen),
    },
  ];
  // An invisible poll entry is left out altogether, whereas a visible one that cannot be used
  // stays in the menu, disabled, with the reason as its description.
  if (visible) {
    items.push({
      label: 'Create poll',
      icon: <Poll />,
      disabled: !canCreate,
      description: disabledReason,
      onClick: () => setIsCreatingPoll(true),
    });
  }

  return (
    <>
      <BasicMenu icon={<Attach />} ariaDescription="Attach" menuItems={items} />
      <CreatePollDialog
        isOpen={isCreatingPoll}
        forceAnonymous={forceAnonymous}
        place={draft}
        onSubmit={(poll) => sender.sendPoll(poll)}
        onClose={() => setIsCreatingPoll(false)}
      />
    </>
  );
});
