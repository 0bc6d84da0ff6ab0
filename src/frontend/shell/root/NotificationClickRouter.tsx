import { useEffect, useRef } from 'react';
import type { AnswerOf } from '../../../core/bridge/contract';
import { follow } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { openNotifiedChat } from '../../foundation/routes';
import { playNotificationTone } from '../../settings/tones';

type Click = AnswerOf<'notifications:consumePendingOpenChat'>;

/** Opens the chat of a clicked notification, even if it was clicked before the page was ready. */
export function NotificationClickRouter() {
  // Reading the pending click also removes it, so the read must survive a restart of the effect.
  const pendingClick = useRef<Promise<Click>>(null);

  useEffect(() => {
    const { notifications } = window.zulvo;
    notifications.setRouterReady(true);
    const unsubscribeTones = notifications.onPlayTone(({ tone }) => playNotificationTone(tone));
    const { dispose } = follow<Click>(
      {
        subscribe: ({ push }) => notifications.onOpenChat(push),
        read: () => (pendingClick.current ??= notifications.consumePendingOpenChat()),
      },
      (click) => {
        pendingClick.current = null;
        if (click) openNotifiedChat(click.chatId);
      },
      logFailureAs('Failed to read pending notification click:'),
    );
    return () => {
      notifications.setRouterReady(false);
      unsubscribeTones();
      dispose();
    };
  }, []);
  return null;
}
