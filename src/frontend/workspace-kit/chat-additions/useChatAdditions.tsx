import { Fragment, type ReactNode, useContext, useRef } from 'react';
import type { BulkMembershipResult } from '../../../shared/bulk-membership';
import { chatProjectionClient } from '../../foundation/clients';
import { formatCount } from '../../foundation/format';
import { rendererLog } from '../../foundation/observability';
import { guardSession } from '../../foundation/stores';
import { ToastContext } from '../../foundation/ui';
import { refusalSentence, refusalSentences } from '../../telegram/data';
import { type MemberItem, memberName } from '../../telegram/pickers';

const PACING = { batchSize: 30, delayMs: 300, retryLimit: 2, forwardLimit: 100 };

interface Addition {
  chatId: number;
  users: readonly MemberItem[];
  /** The notice's title, for example "Couldn't add Ada to Choir". */
  titleFor(missing: ReactNode): ReactNode;
}

/** The people who could not be added, each with the reason. */
type Missing = ReadonlyMap<MemberItem, string>;

/**
 * Returns a function that adds people to a Telegram chat at the pace that Telegram allows. Whoever is missing afterwards
 * is named in a notice that stays until it is dismissed or the next attempt has ended, even if the dialog was closed
 * meanwhile.
 */
export function useChatAdditions(): (addition: Addition) => Promise<Missing> {
  const toasts = useContext(ToastContext);
  const notice = useRef('');
  return async ({ chatId, users, titleFor }) => {
    const inSession = guardSession();
    const missing = users.length > 0 ? await add(chatId, users) : new Map<MemberItem, string>();
    toasts?.dismiss(notice.current);
    if (missing.size > 0 && inSession()) {
      rendererLog.error('Members could not be added to a chat:', { failed: missing.size });
      const [user] = missing.keys();
      const whom =
        missing.size === 1 ? <bdi>{memberName(user!)}</bdi> : formatCount(missing.size, 'person', 'people');
      const body = describe(missing);
      notice.current = toasts?.show({ variant: 'error', title: titleFor(whom), body, duration: 0 }) ?? '';
    }
    return missing;
  };
}

async function add(chatId: number, users: readonly MemberItem[]): Promise<Missing> {
  const byId = new Map(users.map((user) => [user.id, user]));
  try {
    const request = { userIds: [...byId.keys()], chatIds: [chatId], ...PACING };
    const { failures } = await chatProjectionClient.bulkAddUsersToChats(request);
    return new Map(failures.map((failure) => [byId.get(failure.userId)!, reasonOf(failure)]));
  } catch (error) {
    return new Map(users.map((user) => [user, refusalSentence(error)]));
  }
}

function reasonOf({ errorCode, error }: BulkMembershipResult['failures'][number]): string {
  const sentences: Readonly<Record<string, string | undefined>> = refusalSentences;
  return (errorCode !== 'unknown' && sentences[errorCode]) || refusalSentence(error);
}

function describe(missing: Missing): ReactNode {
  const reasons = [...new Set(missing.values())];
  if (missing.size === 1) return reasons;
  return reasons.map((reason) => (
    <div key={reason}>
      {reason}
      <br />
      {[...missing.keys()]
        .filter((user) => missing.get(user) === reason)
        .map((user, index) => (
          <Fragment key={user.id}>
            {index > 0 && ', '}
            <bdi>{memberName(user)}</bdi>
          </Fragment>
        ))}
    </div>
  ));
}
