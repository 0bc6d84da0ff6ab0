import { useEffect, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { resolveSenderName } from '../../foundation/avatars';
import { formatCount } from '../../foundation/format';
import { announce } from '../../foundation/kit';
import { usePersistentViewActive } from '../../foundation/ui';
import { messagePreviewText } from '../search';

/** Messages that come within this time are announced together. */
const BURST_MS = 500;
const MAX_READ_OUT = 3;

async function readOut(messages: readonly Td.message[]): Promise<void> {
  if (messages.length > MAX_READ_OUT) return announce(formatCount(messages.length, 'new message'));
  const names = await Promise.all(messages.map(({ sender_id }) => resolveSenderName(sender_id)));
  for (const [index, message] of messages.entries())
    announce(`${names[index]}: ${messagePreviewText(message)}`);
}

/** Returns a function that has a screen reader say what somebody else has just written here, while this is on screen. */
export function useSpokenMessages(): (message: Td.message) => void {
  const isShown = usePersistentViewActive();
  const burst = useRef<Td.message[]>([]);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  return (message) => {
    if (!isShown || message.is_outgoing) return;
    burst.current.push(message);
    if (burst.current.length > 1) return;
    timer.current = setTimeout(() => void readOut(burst.current.splice(0)), BURST_MS);
  };
}
