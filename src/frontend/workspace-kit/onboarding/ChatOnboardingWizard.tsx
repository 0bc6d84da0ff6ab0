/*
 * Leads the user through adding chats, either importing Telegram chats into a workspace or
 * attaching chats to a subgroup. An import is sent straight from the first step. Attaching may
 * first ask about moving chats out of another subgroup and then offer members, if the viewer may
 * add any. Both paths end in `submit`, which reports success to the caller or shows which chats
 * failed. The choices live in `WizardSteps`, so they survive going back and forth between steps.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import type { UpgradeFailure } from '../../../shared/workspace-commands';
import { localDbClient } from '../../foundation/clients';
import { formatCount } from '../../foundation/format';
import { announce, useAsyncAction, useFollow, useScopeGuard } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { Alert, Dialog, PickerDialog } from '../../foundation/ui';
import { AddMembersPicker, ImportChatsPicker, type MemberItem } from '../../telegram/pickers';
import { onboardOrganizationChats, runChatCommand } from '../client';
import { useSubgroupPermissions } from '../permissions';
import { readMemberUsers } from '../picking';
import { addChatsErrorText, addChatsFailureSummary, loadEstimate } from './onboardingTexts';
import { useWizardChats } from './useWizardChats';

export interface ChatOnboardingWizardProps {
  organization_id: string;
  /** With a subgroup, workspace chats are added to it; without one, Telegram chats are imported. */
  subgroup?: { id: string } | null;
  /** Called when a request to the main process starts. */
  onSubmitStarted?(): void;
  /** Called when every chat was added; the caller closes the wizard. */
  onSubmitSucceeded?(): void;
  onClose(): void;
}

/**
 * A single shared array, so the picker gets the same reference on every render while there are no
 * users.
 */
const NOBODY: readonly never[] = [];

const importTexts = {
  title: 'Import Chats',
  description: 'Organize your existing group chats by importing them to your workspace',
  availableLabel: 'Your Telegram Chats',
  submitButtonLabel: 'Import Selected Chats',
  addAllRequiresSearch: true,
};
const attachTexts = {
  title: 'Add Chats to Subgroup',
  description: 'Select workspace chats to add to this subgroup',
  availableLabel: 'Available Chats',
  submitButtonLabel: 'Add Chats',
};
/**
 * Spread after the attach texts, so its button label replaces "Add Chats" when a member step
 * follows.
 */
const firstOfTwoSteps = {
  submitButtonLabel: 'Next: Select Members',
  stepInfo: { label: 'Step', current: 1, total: 2 },
};

/** The wizard's dialog, open while mounted. */
export function ChatOnboardingWizard(props: ChatOnboardingWizardProps) {
  const { organization_id, subgroup, onClose } = props;
  // The key changes with the workspace or the subgroup and remounts the steps, so chats chosen for
  // one target cannot be sent to another.
  return (
    <PickerDialog title={(subgroup ? attachTexts : importTexts).title} onClose={onClose}>
      <WizardSteps key={`${organization_id}:${subgroup?.id}`} {...props} />
    </PickerDialog>
  );
}

async function loadWizardSubgroupMembers(orgId: string, subgroupId: string): Promise<Td.user[]> {
  try {
    return await readMemberUsers(await localDbClient.memberships.subgroupMembers(orgId, subgroupId));
  } catch (error) {
    logFailure('Failed loading subgroup members:', error);
    // Choosing members is optional, so a failed read leaves an empty list and the chats can still
    // be added.
    return [];
  }
}

function WizardSteps({
  organization_id: organizationId,
  subgroup,
  onSubmitStarted,
  onSubmitSucceeded,
}: ChatOnboardingWizardProps) {
  const subgroupId = subgroup?.id;
  const { workspaceChatIds, isInOtherSubgroup, loadError, ...lists } = useWizardChats(
    organizationId,
    subgroupId,
  );
  // A viewer who may not add members to the subgroup may not add any to its chats either.
  const { canAddMember } = useSubgroupPermissions(subgroup && { id: subgroup.id, organizationId });
  const [step, setStep] = useState<'chats' | 'confirmMove' | 'members'>('chats');
  const [chats, setChats] = useState<Td.chat[]>([]);
  const [members, setMembers] = useState<MemberItem[]>([]);
  const [failures, setFailures] = useState<string | null>(null);
  const guard = useScopeGuard();
  const offered = useFollow(step === 'members' ? subgroupId : null, {
    read: () => loadWizardSubgroupMembers(organizationId, subgroupId ?? ''),
  });

  /** Returns whether every chat was added; rejects with a message for the user. */
  async function submit(
    logLine: string,
    chosen: readonly Td.chat[],
    request: () => Promise<{ upgradeFailures: UpgradeFailure[] }>,
  ): Promise<boolean> {
    // Taken before the request, so that after the wait it can tell whether the wizard is still
    // there for this answer.
    const isShown = guard.begin();
    setFailures(null);
    onSubmitStarted?.();
    // The pickers show the rejection's message, so the error is replaced by a text for the user
    // and kept as the cause.
    const { upgradeFailures } = await request().catch((error: unknown) => {
      logFailure(logLine, error);
      throw new Error(addChatsErrorText(error), { cause: error });
    });
    if (upgradeFailures.length === 0) {
      announce(`${formatCount(chosen.length, 'chat')} added`);
      // The announcement is made in any case, but a late answer must not make the caller close a
      // wizard that the user has already left.
      if (isShown()) onSubmitSucceeded?.();
      return true;
    }
    const summary = addChatsFailureSummary(upgradeFailures, chosen);
    // Nobody would see the state of a wizard that has gone, so the summary is thrown to the action
    // that started the request.
    if (!isShown()) throw new Error(summary);
    setFailures(summary);
    return false;
  }

  // Attaches the chats and, where given, adds the members to them in one command. It resolves to
  // false if some chats failed.
  async function attachWizardChats(chosen: readonly Td.chat[], users: readonly MemberItem[]) {
    const chatIds = chosen.map(({ id }) => String(id));
    // Chats that the workspace does not have yet are also listed as new: if "-7" is known and "-9"
    // is not, `chatIds` holds both and `newChatIds` only "-9".
    const isWhole = await submit('Onboard/Attach failed:', chosen, () =>
      runChatCommand('attach', {
        organizationId,
        subgroupId,
        chatIds,
        newChatIds: chatIds.filter((id) => !workspaceChatIds.has(id)),
        userIds: users.map(({ id }) => String(id)),
      }),
    );
    // Reached after any answer, even one with failed chats: the wizard returns to an empty first
    // step, where the failures are shown. A rejected request skips these lines, so the choices are
    // kept for another try.
    setChats([]);
    setMembers([]);
    setStep('chats');
    return isWhole;
  }
  // Used when the viewer confirms a move but may not add members; its busy state and error are
  // shown in the confirmation dialog.
  const move = useAsyncAction(() => attachWizardChats(chats, []));

  // Decides where the first step leads. Without a subgroup the import starts at once. A move is
  // confirmed first, even for a viewer who may not add members; without a move, such a viewer's
  // chats are attached directly, and others go on to the member step.
  function submitChats(chosen: Td.chat[]): Promise<boolean> | false {
    if (!subgroupId) {
      const chat_ids = chosen.map(({ id }) => id);
      return submit('Onboard failed:', chosen, () =>
        onboardOrganizationChats({ organization_id: organizationId, chat_ids }),
      );
    }
    const movesSome = chosen.some(({ id }) => isInOtherSubgroup(id));
    if (!movesSome && !canAddMember) return attachWizardChats(chosen, []);
    // The confirmation and the member step both read the chats from state, so they are stored
    // before the step changes.
    setChats(chosen);
    setStep(movesSome ? 'confirmMove' : 'members');
    // Nothing has been sent yet, so this must not count as a finished submission.
    return false;
  }

  // The outcome of a submission takes precedence over a failure to load the lists.
  const errorLine = (failures ?? loadError) && <Alert severity="error">{failures ?? loadError}</Alert>;

  if (step === 'members') {
    const estimate = loadEstimate(offered.value?.length ?? 0, chats.length);
    return (
      <AddMembersPicker
        title="Select Members for Selected Chats"
        description={
          offered.loading
            ? 'Loading subgroup members...'
            : `Choose subgroup members to add to these chats. Use Add All to include everyone in the subgroup.${estimate}`
        }
        submitButtonLabel={offered.loading ? 'Loading Members...' : 'Add Chats and Members'}
        submittingLabel="Adding..."
        stepInfo={{ label: 'Step', current: 2, total: 2, suffix: '(optional)' }}
        headerSlot={errorLine}
        allowEmptySubmit
        allowedUsers={offered.value ?? NOBODY}
        isLoadingUsers={offered.loading}
        initialSelectedMembers={members}
        onBack={(chosen) => {
          // Keeps the members already picked, so that they are selected again when the user
          // returns to this step.
          setMembers(chosen);
          setStep('chats');
        }}
        onSubmit={(chosen) => attachWizardChats(chats, chosen)}
      />
    );
  }
  // The picker stays mounted beneath the confirmation, so answering "No" leads back to the same
  // selection.
  return (
    <>
      <ImportChatsPicker
        {...lists}
        {...(subgroupId ? attachTexts : importTexts)}
        {...(subgroupId && canAddMember && firstOfTwoSteps)}
        submittingLabel="Importing..."
        selectedLabel="Selected Chats"
        headerSlot={errorLine}
        initialSelectedChats={chats}
        onSubmit={submitChats}
      />
      <Dialog
        isOpen={step === 'confirmMove'}
        size="sm"
        title="Move chats confirmation"
        description="Selected chats are part of another subgroup. Continue anyway?"
        error={move.error}
        busy={move.busy}
        holdWhileBusy
        cancelLabel="No"
        submitLabel="Yes"
        onClose={() => setStep('chats')}
        onSubmit={() => (canAddMember ? setStep('members') : move.run())}
      />
    </>
  );
}
