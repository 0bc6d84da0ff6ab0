import { useEffect, useRef } from 'react';
import type { AnswerOf } from '../../../core/bridge/contract';
import { logFailure } from '../../foundation/observability';
import { openNotifiedChat } from '../../foundation/routes';
import { playNotificationTone } from '../../settings/tones';

type Click = AnswerOf<'notifications:consumePendingOpenChat'>;

/** Opens the chat of a clicked notification, even if it was clicked before the page was ready. */
export function NotificationClickRouter() {
  // Reading the pending click also removes it, so the read must survive a restart of the effect.
  const pendingClick = useRef<Promise<Click>>(null);

  useEffect(() => {
    const { notifications } = window.zulvo;
    let isDisposed = false;
    const open = (click: Click) => {
      if (click) openNotifiedChat(click.chatId);
    };
    const unsubscribe = notifications.onOpenChat(open);
    const unsubscribeTones = notifications.onPlayTone(({ tone }) => playNotificationTone(tone));
    notifications.setRouterReady(true);

    pendingClick.current ??= notifications.consumePendingOpenChat().catch((error: unknown) => {
      logFailure('Failed to read pending notification click:', error);
      return null;
    });
    void pendingClick.current.then((click) => {
      if (isDisposed) return;
      pendingClick.current = null;
      open(click);
    });

    return () => {
      isDisposed = true;
      notifications.setRouterReady(false);
      unsubscribe();
      unsubscribeTones();
    };
  }, []);
  return null;
}
