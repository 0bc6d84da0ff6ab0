/*
 * Leads through the creation of a group chat in two steps: a form for the name, then a picker for
 * the members. Submitting the form only begins a `ChatCreation`; submitting the picker runs its
 * attempt, which yields the chat id, and then adds the chosen people through `useChatAdditions`. A
 * failure at either stage rejects towards the picker, so the user can submit again, and the same
 * `ChatCreation` is used for the next attempt. The dialog closes itself once nobody is missing.
 */
import { type ReactNode, useState } from 'react';
import { announce, useScopeGuard } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { Alert, PickerDialog } from '../../foundation/ui';
import { AddMembersPicker, type AddMembersPickerProps, type MemberItem } from '../../telegram/pickers';
import { useChatAdditions } from '../chat-additions';
import { UnfinishedChatError } from '../client';
import { EntityDetailsDialog } from '../entity-details';
import { beginChatCreation, type ChatCreation, type CreatedChat, type CreationSteps } from './chatCreation';

export interface CreateGroupChatDialogProps extends Pick<AddMembersPickerProps, 'searchColleagues'> {
  /** Where the chat is created. A later dialog for the same place continues an unfinished chat. */
  destination: string;
  /** The title of the first step. */
  title: string;
  /** What that step is for, for screen readers. */
  description?: string;
  /** Not called again after it has succeeded. */
  onCreate(name: string, description: string): Promise<CreatedChat>;
  /**
   * Looks for a chat that an earlier attempt made although its answer never arrived, so that it is
   * used instead of a second one.
   */
  findCreated?: CreationSteps['findCreated'];
  memberSelectionTitle?: string;
  memberSelectionDescription?: string;
  memberSelectionSubmitLabel?: string;
  /** Why the chat cannot be created now. */
  blockedReason?: string | null;
  onClose(): void;
}

const failureTextOf = (error: unknown, name: string) =>
  error instanceof UnfinishedChatError
    ? `“${name}” was made in Telegram, but is not in the ${error.isOnboarded ? 'subgroup' : 'workspace'} yet. Create it again to add it: no second group is made.`
    : 'Failed to create group chat. Please try again.';

/** Open while mounted. Nothing is created before the second step is submitted. */
export function CreateGroupChatDialog({
  destination,
  title,
  description,
  onCreate,
  findCreated,
  memberSelectionTitle = 'Add Members',
  memberSelectionDescription = 'Search and select members to add to this new chat.',
  memberSelectionSubmitLabel = 'Create',
  blockedReason = null,
  searchColleagues,
  onClose,
}: CreateGroupChatDialogProps) {
  // Null during the first step; once set, the picker is shown.
  const [creation, setCreation] = useState<ChatCreation | null>(null);
  // The people whom earlier submissions have added. The picker gets them as existing members.
  const [added, setAdded] = useState<MemberItem[]>([]);
  const guard = useScopeGuard();
  const addToChat = useChatAdditions();

  if (!creation) {
    return (
      <EntityDetailsDialog
        type="chat"
        titleOverride={title}
        description={description}
        submitLabel="Next"
        onSubmit={(values) => setCreation(beginChatCreation(destination, values.name.trim()))}
        onCancel={onClose}
      />
    );
  }

  // The function below is hoisted, so TypeScript does not apply the null check above inside it;
  // this constant has the narrowed type.
  const begun = creation;

  /** Rejects with a message for the picker, which keeps the selection for another attempt. */
  async function submit(users: MemberItem[], select: (users: MemberItem[]) => void): Promise<void> {
    // Taken before the first wait, so that it can tell afterwards whether this dialog is still
    // open.
    const isOpen = guard.begin();
    const { chatId } = await begun
      .attempt({ create: () => onCreate(begun.name, ''), findCreated })
      .catch((error: unknown) => {
        // The log gets the original error, while the picker gets a sentence for the user.
        logFailure('Error creating group chat:', error);
        throw new Error(failureTextOf(error, begun.name), { cause: error });
      });
    const titleFor = (whom: ReactNode) => (
      <>
        <bdi>“{begun.name}”</bdi> was created without {whom}
      </>
    );
    // The chat exists from here on, so people who are missing do not undo it or count as a failed
    // creation.
    const missing = await addToChat({ chatId, users, titleFor });
    announce(`${begun.name} created`);
    // Adding and announcing finish even if the dialog was closed meanwhile; only its own state and
    // `onClose` are left alone then.
    if (!isOpen()) return;
    if (missing.size === 0) return onClose();
    // If Ada and Bo were chosen and Bo is missing, Ada joins the added members and Bo alone stays
    // selected.
    setAdded([...added, ...users.filter((user) => !missing.has(user))]);
    select([...missing.keys()]);
    // Thrown although the chat was created, because a rejection is what keeps the picker open for
    // the retry.
    throw new Error('Some members could not be added. You can retry from chat info.');
  }

  return (
    <PickerDialog title={title} onClose={onClose}>
      <AddMembersPicker
        title={memberSelectionTitle}
        description={memberSelectionDescription}
        submitButtonLabel={memberSelectionSubmitLabel}
        submittingLabel="Creating..."
        stepInfo={{ label: 'Step', current: 2, total: 2 }}
        addAllRequiresSearch
        allowEmptySubmit
        existingMembers={added}
        searchColleagues={searchColleagues}
        isSubmitDisabled={blockedReason !== null}
        headerSlot={blockedReason && <Alert severity="info">{blockedReason}</Alert>}
        onSubmit={submit}
      />
    </PickerDialog>
  );
}
