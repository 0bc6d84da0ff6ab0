import { useEffect, useEffectEvent, useState } from 'react';
import type * as Td from 'tdlib-types';
import { cachedSenderName, resolveSenderName } from '../../foundation/avatars';

/** A sender's name: the cached one at once, then the one that Telegram gives. */
export function useResolvedSenderName(sender: Td.MessageSender | null | undefined): string | undefined {
  const key = sender ? JSON.stringify(sender) : undefined;
  const [resolved, setResolved] = useState<{ key: string; name: string }>();
  const resolve = useEffectEvent(() => resolveSenderName(sender));
  useEffect(() => {
    if (!key) return;
    let isCurrent = true;
    void resolve().then((name) => isCurrent && setResolved({ key, name }));
    return () => {
      isCurrent = false;
    };
  }, [key]);
  return resolved && resolved.key === key ? resolved.name : cachedSenderName(sender);
}
