import { useCallback, useEffect, useMemo, useReducer, useState } from 'react';
import type * as Td from 'tdlib-types';
import { SECOND_MS } from '../../../../shared/time-units';
import { chatProjectionClient } from '../../../foundation/clients';
import { useFollow } from '../../../foundation/kit';
import { slowModeDelayExpiresIn } from '../../../telegram/content';
import { onProjectionChange } from '../../../telegram/data';

/** The seconds until the next message may be sent, and a function that starts the wait after a send. */
export function useSlowMode(chat: Td.chat, isExempt: boolean) {
  const supergroupId = chat.type._ === 'chatTypeSupergroup' ? String(chat.type.supergroup_id) : '';
  const { value: fullInfo } = useFollow(supergroupId || null, {
    subscribe: ({ refresh }) => onProjectionChange({ supergroupFullInfoChanged: supergroupId }, refresh),
    read: () => chatProjectionClient.getSupergroupFullInfo({ supergroupId }),
  });
  const [sentAt, setSentAt] = useState(Number.NEGATIVE_INFINITY);
  const [, tick] = useReducer((ticks: number) => ticks + 1, 0);

  const delay = isExempt ? 0 : (fullInfo?.slowModeDelay ?? 0);
  // The stored value was correct when it was saved, so the time since then is subtracted.
  const storedEnd = useMemo(
    () => (fullInfo ? fullInfo.updatedAt + slowModeDelayExpiresIn(fullInfo.rawJson) * SECOND_MS : 0),
    [fullInfo],
  );
  const leftMs = delay > 0 ? Math.max(0, storedEnd - Date.now(), sentAt + delay * SECOND_MS - Date.now()) : 0;

  useEffect(() => {
    if (leftMs === 0) return;
    const timer = setTimeout(tick, leftMs % SECOND_MS || SECOND_MS);
    return () => clearTimeout(timer);
  });

  const restart = useCallback(() => setSentAt(Date.now()), []);
  return { countdown: Math.ceil(leftMs / SECOND_MS), restart };
}
