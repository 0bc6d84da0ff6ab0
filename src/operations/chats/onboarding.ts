/*
 * Resolves the requested chats one after another and onboards the distinct results in a single
 * command. Chats that fail to resolve are collected with a code and returned beside the batch, as
 * are the ids that changed on the way.
 */
import { errorMessage } from '../../shared/error-text';
import type { OnboardChatsRequest, OnboardChatsResult } from '../../shared/workspace-commands';
import type { TelegramRuntime } from '../../telegram/runtime';
import type { ChatCommands } from './chat-commands';
import { ManagedSupergroupResolutionError } from './resolution';
import type { SupergroupResolver } from './supergroup-resolver';

export interface OnboardingServices {
  runtime: Pick<TelegramRuntime, 'getClient' | 'invokeWithRecovery'>;
  resolver: Pick<SupergroupResolver, 'resolve'>;
  commands: Pick<ChatCommands, 'onboardChats'>;
  /** Fails once the account is signed out: no group is upgraded for a request that can no longer succeed. */
  assertActive(): void;
}

/** Brings chats into a workspace as their supergroups; a chat that cannot be managed does not hold up the others. */
export async function onboardChatsCommand(
  { runtime, resolver, commands, assertActive }: OnboardingServices,
  request: OnboardChatsRequest,
): Promise<OnboardChatsResult> {
  // Without a client no request is made, and the check below fails just as it does for an
  // unauthorized one.
  const authorization = runtime.getClient() && (await runtime.invokeWithRecovery('getAuthorizationState'));
  if (authorization?._ !== 'authorizationStateReady') {
    throw new Error('Telegram must be authorized before workspace chats can be verified and onboarded.');
  }
  const result: OnboardChatsResult = {
    orgId: request.organizationId,
    events: [],
    chatIdMappings: {},
    upgradeFailures: [],
  };
  // A set, since two requested ids may lead to one supergroup: -5, upgraded to -1000000000007, and
  // that id itself are onboarded once.
  const canonicalIds = new Set<string>();
  for (const chatId of request.telegramChatIds.map(String)) {
    // Stays outside the try, so that signing out ends the whole request instead of counting as one
    // chat's failure.
    assertActive();
    try {
      const { canonicalChatId } = await resolver.resolve(chatId);
      // A basic group that cannot be upgraded resolves to its own id, so it gets no mapping but is
      // still onboarded.
      if (canonicalChatId !== chatId) result.chatIdMappings[chatId] = canonicalChatId;
      canonicalIds.add(canonicalChatId);
    } catch (error) {
      const code =
        error instanceof ManagedSupergroupResolutionError ? error.code : 'supergroup_resolution_failed';
      result.upgradeFailures.push({ chatId, code, error: errorMessage(error) });
    }
  }
  if (canonicalIds.size === 0) return result;
  return { ...result, ...(await commands.onboardChats({ ...request, telegramChatIds: [...canonicalIds] })) };
}
