import type { ShellApp, Undo } from '../platform/shell';
import { codedError } from '../shared/coded-error';
import { Epoch } from '../shared/concurrency';
import type { AccountContext } from './account';
import type { FeedbackReceipt, FeedbackRequest } from './bridge/contract/system';
import type { ChannelRegistry } from './ipc';

const categories: ReadonlyArray<FeedbackRequest['category']> = ['BUG', 'IDEA', 'IMPROVEMENT', 'OTHER'];
const MAX_TITLE_LENGTH = 100;
const MAX_MESSAGE_LENGTH = 2000;

const submitBetaFeedback = `mutation SubmitBetaFeedback($input: SubmitBetaFeedbackInput!) {
  submitBetaFeedback(input: $input) {
    feedbackId
    deliveredAt
  }
}`;

/** The functions of other services that feedback needs. */
export interface FeedbackPartners {
  /** Sends a GraphQL document and returns its data. */
  request(
    document: string,
    variables: Record<string, unknown>,
  ): Promise<{ submitBetaFeedback?: FeedbackReceipt | null }>;
  /** The Telegram user of the session, as TDLib describes it. */
  getMe(): Promise<unknown>;
  app: Pick<ShellApp, 'version' | 'platform'>;
}

/** Sends a user's feedback to the program's developers. */
class FeedbackService {
  constructor(private readonly partners: FeedbackPartners) {}

  /** @param check throws when the request must stop, because the account has changed meanwhile */
  async submit(feedback: FeedbackRequest, check: () => void): Promise<FeedbackReceipt> {
    check();
    const { request, app } = this.partners;
    const accepted = validateFeedback(feedback);
    const sender = await this.describeSender();
    check();
    const input = {
      ...accepted,
      appVersion: app.version || 'unknown',
      platform: app.platform || 'unknown',
      ...sender,
    };
    const { submitBetaFeedback: receipt } = (await request(submitBetaFeedback, { input })) ?? {};
    check();
    if (!receipt?.feedbackId) throw new Error('Feedback delivery was not confirmed');
    return receipt;
  }

  /** The user's name on Telegram, so that somebody can answer; nothing when it is not known. */
  private async describeSender(): Promise<{ senderUsername?: string; senderTitle?: string }> {
    const user = await this.partners.getMe().catch(() => null); // feedback is welcome without a name too
    const { usernames, first_name, last_name } = (user ?? {}) as {
      usernames?: { active_usernames?: unknown[] } | null;
      first_name?: unknown;
      last_name?: unknown;
    };
    const [senderUsername] = (usernames?.active_usernames ?? [])
      .map((name) => trimmed(name).replace(/^@+/, ''))
      .filter(Boolean);
    if (senderUsername) return { senderUsername };
    const senderTitle = [first_name, last_name].map(trimmed).filter(Boolean).join(' ');
    return senderTitle ? { senderTitle } : {};
  }
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

function validateFeedback(feedback: Partial<FeedbackRequest> | undefined): FeedbackRequest {
  const { category } = feedback ?? {};
  const title = trimmed(feedback?.title);
  const message = trimmed(feedback?.message);
  if (!category) throw new Error('Feedback category is required');
  if (!categories.includes(category)) throw new Error('Invalid feedback category');
  if (!title) throw new Error('Feedback title is required');
  if (title.length > MAX_TITLE_LENGTH) throw new Error('Feedback title must be 100 characters or fewer');
  if (!message) throw new Error('Feedback message is required');
  if (message.length > MAX_MESSAGE_LENGTH)
    throw new Error('Feedback message must be 2000 characters or fewer');
  return { category, title, message };
}

export interface FeedbackIpcOptions extends FeedbackPartners {
  registry: ChannelRegistry;
  account: Pick<AccountContext, 'accountLifecycle'>;
}

/** Serves the page's feedback form; a request ends with the account's session that it began in. */
export function registerFeedbackIpc({ registry, account, ...partners }: FeedbackIpcOptions): Undo {
  const { accountLifecycle } = account;
  const service = new FeedbackService(partners);
  const session = new Epoch();
  const unsubscribe = accountLifecycle.subscribe(({ state }) => {
    if (state !== 'active') session.raise();
  });
  const remove = registry.registerIpcHandler('feedback:submit', (_event, feedback) => {
    const assertSameSession = session.guard(() => codedError('ACCOUNT_CHANGED'));
    return service.submit(feedback, () => {
      accountLifecycle.assertActive();
      assertSameSession();
    });
  });
  return () => {
    remove();
    unsubscribe();
    session.raise();
  };
}
