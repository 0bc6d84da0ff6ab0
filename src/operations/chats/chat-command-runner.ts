/*
 * Turns one chat command into an ordered series of named steps and reports how far it got. The
 * runner passes each command to a registry under its request id, and the registry's callback makes
 * a fresh run that picks its steps by the command's kind. Creating and attaching share one placing
 * routine, which onboards first and assigns to the subgroup second, because onboarding can replace
 * the ids. A common wrapper checks around each step that the account is still the current one, and
 * an error there ends the sequence.
 */
import { type AssertCurrent, IdempotentCommandRegistry } from '../../core/ipc';
import type { MembershipWorkflowInput } from '../../shared/membership-workflows';
import { isRecord } from '../../shared/records';
import type {
  AddChatsToSubgroupRequest,
  ChatCommand,
  ChatCommandResult,
  OnboardChatsRequest,
  OnboardChatsResult,
  WorkspaceChatRequest,
} from '../../shared/workspace-commands';
import type { SendRequest } from '../../telegram/requests';
import { failureText } from '../failure-text';
import { uniqueIds } from '../ids';
import type { GroupCreation } from './group-creation';

export interface ChatCommandSteps {
  invoke: SendRequest;
  groups: Pick<GroupCreation, 'create' | 'finish'>;
  /** Fails unless the workspace has an active record of the chat. */
  assertManaged(request: WorkspaceChatRequest): void;
  onboard(request: OnboardChatsRequest): Promise<OnboardChatsResult>;
  attach(request: AddChatsToSubgroupRequest): Promise<unknown>;
  offboard(request: WorkspaceChatRequest): Promise<unknown>;
  /** Starts a membership workflow. */
  membership(input: MembershipWorkflowInput): unknown;
}

type CommandOf<Kind extends ChatCommand['kind']> = ChatCommand & { kind: Kind };

/**
 * Carries out the page's chat workflows, each once; the result lists failed steps along with completed ones.
 */
export class ChatCommandRunner {
  private readonly registry = new IdempotentCommandRegistry();

  constructor(private readonly steps: ChatCommandSteps) {}

  run(command: ChatCommand): Promise<ChatCommandResult> {
    return this.registry.run(command.requestId, command, (assertCurrent) =>
      new ChatCommandRun(this.steps, assertCurrent).carryOut(command),
    );
  }

  /** Ends running commands with ACCOUNT_CHANGED and forgets finished ones. */
  reset(): void {
    this.registry.reset();
  }
}

class ChatCommandRun {
  /**
   * Filled in as the steps go, so a command that fails halfway still returns what was done before
   * the failure.
   */
  private readonly result: ChatCommandResult = {
    chatIds: [],
    completed: [],
    error: null,
    upgradeFailures: [],
  };

  constructor(
    private readonly steps: ChatCommandSteps,
    private readonly assertCurrent: AssertCurrent,
  ) {}

  async carryOut(command: ChatCommand): Promise<ChatCommandResult> {
    try {
      if (command.kind === 'delete') await this.delete(command);
      else if (command.kind === 'offboard') await this.offboard(command);
      else if (command.kind === 'create') await this.create(command);
      else await this.attach(command);
    } catch (error) {
      // Goes first: once the account has changed, this throws out of the run instead of returning
      // the failure as an ordinary result.
      this.assertCurrent();
      this.result.error = failureText(error);
    }
    return this.result;
  }

  private async delete({ organizationId, chatId }: CommandOf<'delete'>): Promise<void> {
    const chat = { organizationId, chatId: String(chatId) };
    this.steps.assertManaged(chat); // first, since nothing brings a deleted chat back
    await this.step('delete', () => this.steps.invoke('deleteChat', { chat_id: Number(chatId) }));
    // Runs only after Telegram has deleted the chat. If it fails, the result has "delete" as
    // completed together with the error.
    await this.step('offboard', () => this.steps.offboard(chat));
  }

  private async offboard({ organizationId, chatIds }: CommandOf<'offboard'>): Promise<void> {
    // One at a time, and the first failure stops the rest: for chats 1, 2 and 3 with 2 failing,
    // only "offboard:1" is completed and 3 is not tried.
    for (const chatId of uniqueIds(chatIds)) {
      await this.step(`offboard:${chatId}`, () => this.steps.offboard({ organizationId, chatId }));
    }
  }

  private async create(command: CommandOf<'create'>): Promise<void> {
    const { groups } = this.steps;
    const chatId = await this.step('create', () => groups.create(command));
    // Stored before placing, so that the page learns of the new group even if onboarding or
    // attaching it fails.
    this.result.chatId = chatId;
    await this.place(command, [String(chatId)], [String(chatId)]);
    // Reached only if placing did not throw. While the group is not in its place the creation
    // record stays, and a repeated command can find the same group through it.
    if (this.result.upgradeFailures.length === 0) groups.finish(command);
  }

  private async attach(command: CommandOf<'attach'>): Promise<void> {
    await this.place(command, uniqueIds(command.chatIds), uniqueIds(command.newChatIds));
    const { requestId, organizationId, subgroupId } = command;
    const { chatIds, upgradeFailures } = this.result;
    const userIds = uniqueIds(command.userIds);
    // Failed chats count too: with no usable chat but one upgrade failure the sum is 1, and the
    // workflow still starts in order to report that failure.
    if (!subgroupId || userIds.length === 0 || chatIds.length + upgradeFailures.length === 0) return;
    // The workflow's id derives from the command's, so "r1" gives "r1:members" and a repeat of the
    // command names the same workflow.
    await this.step('membership', () =>
      this.steps.membership({
        requestId: `${requestId}:members`,
        organizationId,
        subgroupId,
        action: 'add',
        userIds,
        chatIds,
        telegramOnly: true,
        preflightFailures: upgradeFailures.map(({ chatId, code, error }) => ({
          chatId,
          errorCode: code,
          errorMessage: error,
        })),
      }),
    );
  }

  /** Onboards the new chats, then puts all that can be managed into the subgroup. */
  private async place(
    { organizationId, subgroupId }: CommandOf<'create' | 'attach'>,
    chatIds: string[],
    newChatIds: string[],
  ): Promise<void> {
    const { result, steps } = this;
    // Set before onboarding, so that the requested chats are listed even if that step throws.
    result.chatIds = chatIds;
    if (newChatIds.length > 0) {
      const { chatIdMappings, upgradeFailures } = await this.step('onboard', () =>
        steps.onboard({ organizationId, telegramChatIds: newChatIds, type: 'external' }),
      );
      const failed = new Set(upgradeFailures.map(({ chatId }) => chatId));
      result.upgradeFailures = upgradeFailures;
      // Drops failed chats and swaps in the new ids: with -6 failed and -5 mapped to
      // -1000000000007, the list -5, -6, -7 becomes -1000000000007, -7.
      result.chatIds = chatIds.filter((id) => !failed.has(id)).map((id) => chatIdMappings[id] ?? id);
    }
    if (subgroupId && result.chatIds.length > 0) {
      await this.step('attach', () => steps.attach({ organizationId, subgroupId, chatIds: result.chatIds }));
    }
  }

  private async step<Answer>(name: string, run: () => Answer | Promise<Answer>): Promise<Answer> {
    this.assertCurrent();
    const answer = await run();
    this.assertCurrent();
    // Some answers carry their failure as a value instead of rejecting. Throwing here keeps the
    // step's name out of the completed list and stops the steps after it.
    if (isRecord(answer) && (answer.error || answer._ === 'error')) {
      throw new Error(String(answer.error || answer.message));
    }
    this.result.completed.push(name);
    return answer;
  }
}
