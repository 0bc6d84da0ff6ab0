import { useState } from 'react';
import type * as Td from 'tdlib-types';
import type { UpgradeFailure } from '../../../shared/workspace-commands';
import { localDbClient } from '../../foundation/clients';
import { useFollow, useScopeGuard } from '../../foundation/kit';
import { Alert, Dialog } from '../../foundation/ui';
import { AddMembersPicker, ImportChatsPicker, type MemberItem } from '../../telegram/pickers';
import { onboardOrganizationChats, runChatCommand } from '../client';
import { PickerDialog, readMemberUsers } from '../picking';
import { addChatsErrorText, addChatsFailureSummary, loadEstimate } from './onboardingTexts';
import { useWizardChats } from './useWizardChats';

export interface ChatOnboardingWizardProps {
  organization_id: string;
  /** With it, workspace chats are added to this subgroup; without it, Telegram chats are imported. */
  subgroup?: { id: string } | null;
  /** A request to the main process begins. */
  onSubmitStarted?(): void;
  /** Every chat was added; the owner closes the wizard. */
  onSubmitSucceeded?(): void;
  onClose(): void;
}

const NOBODY: readonly never[] = [];

const importTexts = {
  title: 'Import Chats',
  description: 'Organize your existing group chats by importing them to your workspace',
  availableLabel: 'Your Telegram Chats',
  submitButtonLabel: 'Import Selected Chats',
  addAllRequiresSearch: true,
};
const subgroupTexts = {
  title: 'Add Chats to Subgroup',
  description: 'Select workspace chats to add to this subgroup',
  availableLabel: 'Available Chats',
  submitButtonLabel: 'Next: Select Members',
  stepInfo: { label: 'Step', current: 1, total: 2 },
};

/** A dialog that is open while it is mounted. */
export function ChatOnboardingWizard(props: ChatOnboardingWizardProps) {
  const { organization_id, subgroup, onClose } = props;
  return (
    <PickerDialog title={(subgroup ? subgroupTexts : importTexts).title} onClose={onClose}>
      <WizardSteps key={`${organization_id}:${subgroup?.id}`} {...props} />
    </PickerDialog>
  );
}

async function loadWizardSubgroupMembers(orgId: string, subgroupId: string): Promise<Td.user[]> {
  try {
    return await readMemberUsers(await localDbClient.memberships.subgroupMembers(orgId, subgroupId));
  } catch (error) {
    console.error('Failed loading subgroup members:', error);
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
  const [step, setStep] = useState<'chats' | 'confirmMove' | 'members'>('chats');
  const [chats, setChats] = useState<Td.chat[]>([]);
  const [members, setMembers] = useState<MemberItem[]>([]);
  const [isSubmitting, setIsSubmitting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const guard = useScopeGuard();
  const offered = useFollow(step === 'members' ? subgroupId : null, {
    read: () => loadWizardSubgroupMembers(organizationId, subgroupId ?? ''),
  });

  /** Returns whether every chat was added. */
  async function submit(
    logLine: string,
    request: () => Promise<{ upgradeFailures: UpgradeFailure[] }>,
  ): Promise<boolean> {
    const isShown = guard.begin();
    setError(null);
    setIsSubmitting(true);
    onSubmitStarted?.();
    try {
      const { upgradeFailures } = await request();
      if (upgradeFailures.length > 0) setError(addChatsFailureSummary(upgradeFailures));
      else if (isShown()) onSubmitSucceeded?.();
      return upgradeFailures.length === 0;
    } catch (failure) {
      console.error(logLine, failure);
      setError(addChatsErrorText(failure));
      return false;
    } finally {
      setIsSubmitting(false);
    }
  }

  function onboardWizardChats(chosen: Td.chat[]): Promise<boolean> | false {
    if (!subgroupId) {
      const chat_ids = chosen.map(({ id }) => id);
      return submit('Onboard failed:', () =>
        onboardOrganizationChats({ organization_id: organizationId, chat_ids }),
      );
    }
    setError(null);
    setChats(chosen);
    setStep(chosen.some(({ id }) => isInOtherSubgroup(id)) ? 'confirmMove' : 'members');
    return false;
  }

  function attachWizardChats(chosen: MemberItem[]): Promise<boolean> {
    const chatIds = chats.map(({ id }) => String(id));
    return submit('Onboard/Attach failed:', async () => {
      const result = await runChatCommand('attach', {
        organizationId,
        subgroupId,
        chatIds,
        newChatIds: chatIds.filter((id) => !workspaceChatIds.has(id)),
        userIds: chosen.map(({ id }) => String(id)),
      });
      setChats([]);
      setMembers([]);
      setStep('chats');
      return result;
    });
  }

  const shownError = error ?? loadError;
  const errorLine = shownError && <Alert severity="error">{shownError}</Alert>;

  if (step === 'members') {
    const estimate = loadEstimate(offered.value?.length ?? 0, chats.length);
    const idleLabel = offered.loading ? 'Loading Members...' : 'Add Chats and Members';
    return (
      <AddMembersPicker
        title="Select Members for Selected Chats"
        description={
          offered.loading
            ? 'Loading subgroup members...'
            : `Choose subgroup members to add to these chats. Use Add All to include everyone in the subgroup.${estimate}`
        }
        submitButtonLabel={isSubmitting ? 'Adding...' : idleLabel}
        stepInfo={{ label: 'Step', current: 2, total: 2, suffix: '(optional)' }}
        headerSlot={errorLine}
        allowEmptySubmit
        allowedUsers={offered.value ?? NOBODY}
        isLoadingUsers={offered.loading}
        initialSelectedMembers={members}
        onBack={(chosen) => {
          setMembers(chosen);
          setStep('chats');
        }}
        onSubmit={attachWizardChats}
      />
    );
  }
  return (
    <>
      <ImportChatsPicker
        {...lists}
        {...(subgroupId ? subgroupTexts : importTexts)}
        {...(isSubmitting && { submitButtonLabel: 'Importing...' })}
        selectedLabel="Selected Chats"
        headerSlot={errorLine}
        initialSelectedChats={chats}
        onSubmit={onboardWizardChats}
      />
      <Dialog
        isOpen={step === 'confirmMove'}
        size="sm"
        title="Move chats confirmation"
        description="Selected chats are part of another subgroup. Continue anyway?"
        cancelLabel="No"
        submitLabel="Yes"
        onClose={() => setStep('chats')}
        onSubmit={() => setStep('members')}
      />
    </>
  );
}
