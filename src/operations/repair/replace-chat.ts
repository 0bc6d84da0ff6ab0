/*
 * Moves a workspace's record of a chat to its canonical id in a fixed order: onboard, confirm,
 * restore the subgroup, offboard. A command that rejects becomes an outcome that names its stage,
 * with the status and default code taken from the table of failures. A failed onboarding ends the
 * run with the old record untouched, whereas a failed subgroup restore does not stop it.
 */
import { errorMessage } from '../../shared/error-text';
import type { LegacyChatRepairOutcome } from '../../shared/events';
import { isRecord } from '../../shared/records';
import type { ChatCommands } from '../chats';
import type { LegacyChatRepairRepository, RepairCandidate } from './repository';

type Stage = NonNullable<LegacyChatRepairOutcome['failedStage']>;

/** The outcome of a failure at each stage, and its code unless the error has its own. */
const failures: Record<Stage, { status: LegacyChatRepairOutcome['status']; errorCode: string }> = {
  resolve: { status: 'retained', errorCode: 'upgrade_mapping_unresolved' },
  onboard: { status: 'retained', errorCode: 'canonical_onboard_failed' },
  offboard: { status: 'failed_to_offboard', errorCode: 'legacy_offboard_failed' },
  subgroup_restore: { status: 'uncategorized', errorCode: 'subgroup_restore_failed' },
};

export interface ReplacementServices {
  repository: Pick<LegacyChatRepairRepository, 'getActiveChatProjection'>;
  commands: Pick<ChatCommands, 'onboardChats' | 'addChatToSubgroup' | 'offboardChat'>;
}

const repairErrorText = (error: unknown): string =>
  (error ? errorMessage(error) : '') || 'Unknown repair error';

/**
 * Null, an empty id and "uncategorized" all count as being in no subgroup.
 */
const isInSubgroup = (subgroupId: string | null): subgroupId is string =>
  Boolean(subgroupId) && subgroupId !== 'uncategorized';

const identify = ({ telegramChatId, groupChatId, subgroupId }: RepairCandidate) => ({
  originalChatId: telegramChatId,
  groupChatId,
  subgroupId,
});

export function failedOutcome(
  legacy: RepairCandidate,
  stage: Stage,
  error: unknown,
): LegacyChatRepairOutcome {
  // Later spreads win: if an offboard fails with code 42, the status stays `failed_to_offboard`
  // but errorCode becomes "42" instead of the table's code.
  return {
    ...identify(legacy),
    ...failures[stage],
    ...(isRecord(error) && error.code ? { errorCode: String(error.code) } : {}),
    failedStage: stage,
    errorMessage: repairErrorText(error),
  };
}

/** Replaces a basic group by its supergroup. The old record is removed last, so that no chat is lost. */
export async function replaceLegacyChat(
  { repository, commands }: ReplacementServices,
  legacy: RepairCandidate,
  canonicalChatId: string,
): Promise<LegacyChatRepairOutcome> {
  const { organizationId, subgroupId, type } = legacy;
  const readCanonical = () => repository.getActiveChatProjection(organizationId, canonicalChatId);
  const failed = (stage: Stage, error: unknown) => ({
    ...failedOutcome(legacy, stage, error),
    canonicalChatId,
  });
  // Resolves to null on success, so callers test the result instead of catching.
  const failureOf = (stage: Stage, command: Promise<unknown>) =>
    command.then(
      () => null,
      (error) => failed(stage, error),
    );

  // With an active record already there, onboarding is skipped, so a repeat after a failed
  // offboard goes straight on to the later steps.
  if (!readCanonical()) {
    const request = { organizationId, telegramChatIds: [canonicalChatId], type, suppressBulkProgress: true };
    const failure = await failureOf('onboard', commands.onboardChats(request));
    if (failure) return failure;
  }
  // Read afresh, because a resolved command does not prove that the record exists, and offboarding
  // without it could leave the workspace with neither chat.
  const canonical = readCanonical();
  if (!canonical) {
    const error = new Error('The canonical workspace chat was not confirmed after onboarding.');
    return { ...failed('onboard', error), errorCode: 'canonical_onboard_unconfirmed' };
  }
  // A subgroup that the new record already has is kept, even if it differs from the old one.
  const subgroupFailure =
    isInSubgroup(subgroupId) && !isInSubgroup(canonical.subgroupId)
      ? await failureOf(
          'subgroup_restore',
          commands.addChatToSubgroup({ organizationId, subgroupId, chatId: canonicalChatId }),
        )
      : null;
  const offboardFailure = await failureOf(
    'offboard',
    commands.offboardChat({ organizationId, chatId: legacy.groupChatId }),
  );
  // If both steps failed, the offboard failure is the one reported.
  return offboardFailure ?? subgroupFailure ?? { ...identify(legacy), canonicalChatId, status: 'repaired' };
}
