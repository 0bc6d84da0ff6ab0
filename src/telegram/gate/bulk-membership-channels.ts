/*
 * Takes the page's two requests to add or remove many chat members and passes them to the
 * membership service of the runtime. Both run inside announce, which turns the service's progress
 * reports into broadcasts if the request names an operation. Removals also pass through
 * removeMembers, which drops the administrators kept for each affected chat. The caller gets the
 * service's answer or error unchanged; the broadcasts come on top of it.
 */
import type { Broadcasts, ChannelRegistry } from '../../core/ipc';
import type {
  BulkMembershipAnswer,
  BulkMembershipRequest,
  MembershipProgress,
} from '../../shared/bulk-membership';
import type { Clock } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import type { BulkProgressEvent } from '../../shared/events';
import type { TelegramEntityReader } from '../entities';
import { PageService } from '../page-service';
import type { TelegramRuntime } from '../runtime';

const DEFAULT_CHUNK_SIZE = 30; // pairs

export interface BulkMembershipChannelsOptions {
  runtime: Pick<TelegramRuntime, 'membership'>;
  broadcasts: Pick<Broadcasts, 'broadcastBulkProgress'>;
  reader: Pick<TelegramEntityReader, 'forgetAdministrators'>;
  clock: Clock;
}

/** Adds and removes many members for the page, and reports the progress to every window. */
export class BulkMembershipChannels extends PageService {
  constructor(private readonly options: BulkMembershipChannelsOptions) {
    super();
  }

  reset(): void {} // the changes end by themselves with the session

  protected handleChannels(registry: ChannelRegistry) {
    const { runtime } = this.options;
    return [
      registry.registerIpcHandler('td:bulkAddUsersToChats', (_event, request) =>
        this.announce(request, 'add_users_to_chats', 'Adding members to chats', (onProgress) =>
          runtime.membership.bulkAddUsersToChats(request, onProgress),
        ),
      ),
      registry.registerIpcHandler('td:bulkRemoveUsersFromChats', (_event, request) =>
        this.announce(request, 'remove_users_from_chats', 'Removing members from chats', (onProgress) =>
          this.removeMembers(request, onProgress),
        ),
      ),
    ];
  }

  /**
   * Forgets the administrators after the change has ended but before the answer is returned, so a
   * page that reacts to the answer by asking for them does not get the list from before.
   */
  private async removeMembers(
    request: BulkMembershipRequest,
    onProgress: (progress: MembershipProgress) => void,
  ): Promise<BulkMembershipAnswer> {
    const { reader, runtime } = this.options;
    const answer = await runtime.membership.bulkRemoveUsersFromChats(request, onProgress);
    // The union also allows an answer without outcomes; that counts as no chats, and nothing is
    // forgotten.
    const { outcomes } = 'outcomes' in answer ? answer : { outcomes: [] };
    for (const { chatId } of outcomes) reader.forgetAdministrators(chatId); // one may be among the removed
    return answer;
  }

  /** Runs the change, announcing its progress where the page has given the operation a name. */
  private async announce(
    request: BulkMembershipRequest,
    operationType: string,
    defaultLabel: string,
    change: (onProgress: (progress: MembershipProgress) => void) => Promise<BulkMembershipAnswer>,
  ): Promise<BulkMembershipAnswer> {
    const { operation } = request;
    // Without an operation there is no id to report under, so the change gets a callback that does
    // nothing.
    if (!operation) return change(() => {});
    // Used only for the chunk counts in the events; the request goes on as it came. The lower
    // bound of 1 keeps a batchSize of 0 from dividing by zero. With the default, 6 pairs make
    // ceil(6 / 30) = 1 chunk.
    const chunkSize = Math.max(1, request.batchSize ?? DEFAULT_CHUNK_SIZE);
    // Adds the fields that all events share. The state is spread last, so its optional fields,
    // such as errorMessage, are carried along and would win over a shared field of the same name.
    const send = (
      state: Pick<BulkProgressEvent, 'status' | 'totalItems' | 'processedItems' | 'failedItems'> &
        Partial<BulkProgressEvent>,
    ) =>
      this.options.broadcasts.broadcastBulkProgress({
        operationId: operation.operationId,
        organizationId: operation.organizationId,
        operationType,
        label: operation.label || defaultLabel,
        itemLabel: 'chat assignments',
        totalChunks: Math.ceil(state.totalItems / chunkSize),
        completedChunks: Math.ceil(state.processedItems / chunkSize),
        tsMs: this.options.clock.now(),
        ...state,
      });

    // Counted from the request because the first event goes out before the service has reported a
    // total, and a failure may come without one. Progress events use the service's own total.
    const totalItems = countPairs(request);
    send({ status: 'started', totalItems, processedItems: 0, failedItems: 0 });
    try {
      // The closing event is the report in which processed reaches total: of 6 pairs, the fifth
      // still gives 'progress' and the sixth 'completed'. Nothing more is sent when the promise
      // resolves.
      return await change(({ processed, succeeded, alreadyCorrect, failed, total }) =>
        send({
          status: processed < total ? 'progress' : 'completed',
          totalItems: total,
          processedItems: processed,
          failedItems: failed,
          successfulItems: succeeded,
          alreadyCorrectItems: alreadyCorrect,
        }),
      );
    } catch (error) {
      const failure = errorMessage(error);
      send({
        status: 'failed',
        totalItems,
        processedItems: 0,
        failedItems: totalItems,
        errorMessage: failure,
      });
      // The event only informs the windows; the caller must still see its own request fail.
      throw error;
    }
  }
}

/** The pairs asked for, repeated ones included. */
function countPairs({ pairs = [], userIds = [], chatIds = [] }: BulkMembershipRequest): number {
  // A non-empty list of pairs wins over the two id lists. Otherwise every user is meant for every
  // chat: 2 users and 3 chats give 6. If all lists are missing or empty, the count is 0.
  return pairs.length || userIds.length * chatIds.length;
}
