import { useState } from 'react';
import { useScopeGuard } from '../../foundation/kit';
import { Alert } from '../../foundation/ui';
import { AddMembersPicker, type MemberItem } from '../../telegram/pickers';
import { EntityDetailsDialog } from '../entity-details';
import { PickerDialog } from '../picking';
import { ChatCreation, type CreatedChat } from './chatCreation';

export interface CreateGroupChatDialogProps {
  /** The title of the first step. */
  title: string;
  /** A line under that title. */
  description?: string;
  /** Not called again once it has succeeded, or has failed with an `UnfinishedChatError`. */
  onCreate(name: string, description: string): Promise<CreatedChat>;
  /** Takes the place of `onCreate` when Telegram has made the chat although that failed. Default: nothing is left to do. */
  onAdopt?(chatId: number): Promise<CreatedChat>;
  memberSelectionTitle?: string;
  memberSelectionDescription?: string;
  memberSelectionSubmitLabel?: string;
  onClose(): void;
}

/** Open while it is mounted. Nothing is created before the second step is submitted. */
export function CreateGroupChatDialog({
  title,
  description,
  onCreate,
  onAdopt = async (chatId) => ({ chatId }),
  memberSelectionTitle = 'Add Members',
  memberSelectionDescription = 'Search and select members to add to this new chat.',
  memberSelectionSubmitLabel = 'Create',
  onClose,
}: CreateGroupChatDialogProps) {
  const [name, setName] = useState('');
  const [creation] = useState(() => new ChatCreation());
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const guard = useScopeGuard();

  if (!name) {
    return (
      <EntityDetailsDialog
        type="chat"
        titleOverride={title}
        description={description}
        submitLabel="Next"
        onSubmit={(values) => setName(values.name.trim())}
        onCancel={onClose}
      />
    );
  }

  async function submit(members: MemberItem[]): Promise<false> {
    const isOpen = guard.begin();
    setIsBusy(true);
    setError(null);
    try {
      const isWhole = await creation.attempt(
        { name, create: () => onCreate(name, ''), adopt: onAdopt },
        members.map(({ id }) => id),
      );
      if (!isWhole) setError('Some members could not be added. You can retry from chat info.');
      else if (isOpen()) onClose();
    } catch (failure) {
      console.error('Error creating group chat:', failure);
      setError('Failed to create group chat. Please try again.');
    }
    setIsBusy(false);
    return false; // the selection stays for another attempt
  }

  return (
    <PickerDialog title={title} onClose={onClose}>
      <AddMembersPicker
        title={memberSelectionTitle}
        description={memberSelectionDescription}
        headerSlot={error && <Alert severity="error">{error}</Alert>}
        submitButtonLabel={isBusy ? 'Creating...' : memberSelectionSubmitLabel}
        stepInfo={{ label: 'Step', current: 2, total: 2 }}
        addAllRequiresSearch
        allowEmptySubmit
        onSubmit={submit}
      />
    </PickerDialog>
  );
}
