import { memo, useState } from 'react';
import { Attach, ImageIcon, Poll } from '../../../foundation/icons';
import { BasicMenu, type BasicMenuItem } from '../../../foundation/ui';
import type { PollCreationCapability } from '../../../telegram/content';
import { attachChosenFile } from '../attachments';
import { CreatePollDialog } from '../poll';
import type { ComposerSender } from '../sending';

interface AttachMenuProps {
  draftKey: string;
  canAttachFiles: boolean;
  pollAvailability: PollCreationCapability;
  sender: ComposerSender;
}

/** The paper clip, and the poll creator that opens from it. */
export const AttachMenu = memo(function AttachMenu({
  draftKey,
  canAttachFiles,
  pollAvailability,
  sender,
}: AttachMenuProps) {
  const [isCreatingPoll, setIsCreatingPoll] = useState(false);
  const { visible, canCreate, disabledReason, forceAnonymous } = pollAvailability;

  const items: BasicMenuItem[] = [
    {
      label: 'Media & Document',
      icon: <ImageIcon />,
      disabled: !canAttachFiles,
      onClick: () => attachChosenFile(draftKey),
    },
  ];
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
      <BasicMenu icon={<Attach size={20} />} menuItems={items} />
      <CreatePollDialog
        isOpen={isCreatingPoll}
        forceAnonymous={forceAnonymous}
        onSubmit={(poll) => sender.sendPoll(poll)}
        onClose={() => setIsCreatingPoll(false)}
      />
    </>
  );
});
