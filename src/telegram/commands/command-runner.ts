import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { AccountStoreGuard } from '../../core/account';
import type { FileAccessGuard } from '../../core/files';
import {
  type AssertCurrent,
  type Broadcasts,
  type ChannelRegistry,
  IdempotentCommandRegistry,
} from '../../core/ipc';
import { prepareGroupPhoto } from '../../services/images';
import type { Db } from '../../services/sqlite';
import { KeyedLanes } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import type { TdChangeSet } from '../../shared/events';
import { isRecord } from '../../shared/records';
import type { TelegramWorkflowInput, TelegramWorkflowResult } from '../../shared/telegram-commands';
import { createFoldersRepository, type Td } from '../mirror';
import { PageService, requestsOfAccount } from '../page-service';
import { checked, type SendRequest } from '../requests';
import type { TelegramRuntime } from '../runtime';
import { type WorkflowSteps, workflows } from './workflows';

const folderGone: TdChangeSet = {
  chatsChanged: [],
  listsChanged: [],
  foldersChanged: true,
  unreadCountsChanged: false,
  usersChanged: [],
  supergroupsChanged: [],
  supergroupFullInfoChanged: [],
  basicGroupsChanged: [],
  basicGroupFullInfoChanged: [],
  forumTopicsChanged: [],
};

export interface TelegramCommandRunnerOptions {
  runtime: Pick<TelegramRuntime, 'invokeDirect' | 'entities'>;
  account: AccountStoreGuard;
  getDb: () => Db;
  broadcasts: Pick<Broadcasts, 'broadcastTdChanged'>;
  files: Pick<FileAccessGuard, 'allowFile' | 'pastedMediaDir'>;
}

/** Runs changes that take several Telegram requests: each once, and those of one target one after another. */
export class TelegramCommandRunner extends PageService {
  private readonly commands = new IdempotentCommandRegistry();
  private lanes = new KeyedLanes();
  private readonly send: SendRequest;

  constructor(private readonly options: TelegramCommandRunnerOptions) {
    super();
    this.send = requestsOfAccount(options.runtime.invokeDirect, options.account);
  }

  reset(): void {
    this.commands.reset();
    this.lanes = new KeyedLanes(); // a new session does not wait for the commands of the last one
  }

  protected handleChannels(registry: ChannelRegistry) {
    return [
      registry.registerIpcHandler('telegram:workflow', (_event, { requestId, input }) =>
        this.run(requestId, input),
      ),
    ];
  }

  /**
   * Runs the command, or returns the result of the one with the same request id. A failing step is named in
   * the result.
   */
  run(requestId: string, input: TelegramWorkflowInput): Promise<TelegramWorkflowResult> {
    return this.commands.run(requestId, input, (assertCurrent) =>
      this.lanes.run(laneOf(input), () => this.execute(input, assertCurrent)),
    );
  }

  private async execute(
    input: TelegramWorkflowInput,
    assertCurrent: AssertCurrent,
  ): Promise<TelegramWorkflowResult> {
    const result: TelegramWorkflowResult = { completed: [], error: null };
    try {
      assertCurrent();
      await findWorkflow(input)(input, this.createSteps(result, assertCurrent));
    } catch (error) {
      assertCurrent();
      result.error = errorMessage(error);
    }
    if (result.chat) {
      await this.refreshChat(result.chat).catch(() => {}); // Telegram's own updates bring the mirror up to date too
      assertCurrent();
    }
    return result;
  }

  private createSteps(result: TelegramWorkflowResult, assertCurrent: AssertCurrent): WorkflowSteps {
    const complete = (step: string) => {
      assertCurrent();
      result.completed.push(step);
    };
    return {
      result,
      send: checked(async (method, fields) => {
        assertCurrent();
        const answer: unknown = await this.send(method, fields);
        complete(method);
        return answer;
      }),
      forgetFolder: (folderId) => {
        this.options.account.commit(this.options.getDb(), (db) =>
          createFoldersRepository(db).deleteFolder(folderId),
        );
        this.options.broadcasts.broadcastTdChanged(folderGone);
        complete('projection');
      },
      withProfilePhoto: async ({ bytes, fileName }, use) => {
        const path = await this.persistPhoto(bytes, fileName);
        complete('persistPhoto');
        await prepareGroupPhoto(path, use);
      },
    };
  }

  /** Keeps the bytes beside what the user has pasted, where the page may show them. */
  private async persistPhoto(bytes: Uint8Array, fileName: string): Promise<string> {
    const { files } = this.options;
    await mkdir(files.pastedMediaDir, { recursive: true });
    const path = join(files.pastedMediaDir, `${randomUUID()}-${basename(fileName || 'photo')}`);
    await writeFile(path, bytes);
    files.allowFile(path);
    return path;
  }

  private async refreshChat({ id, type }: Td.chat): Promise<void> {
    const { account, runtime } = this.options;
    const { entities } = runtime;
    account.assertActive();
    await entities.primeChat({ chatId: id });
    if (type._ !== 'chatTypeSupergroup') return;
    await entities.primeSupergroup({ supergroupId: type.supergroup_id });
    await entities.primeSupergroupFullInfo({ supergroupId: type.supergroup_id });
  }
}

type AnyWorkflow = (input: TelegramWorkflowInput, steps: WorkflowSteps) => Promise<void>;

function findWorkflow(input: TelegramWorkflowInput): AnyWorkflow {
  if (isRecord(input) && Object.hasOwn(workflows, input.kind)) return workflows[input.kind] as AnyWorkflow;
  throw new Error('UNKNOWN_WORKFLOW');
}

/** Changes of one folder, of one chat, or of one setting must not interleave. */
function laneOf(input: TelegramWorkflowInput): string {
  if (!isRecord(input)) return '';
  if ('folderId' in input) return `folder:${input.folderId}`;
  return 'chatId' in input ? `chat:${input.chatId}` : `settings:${input.kind}`;
}
