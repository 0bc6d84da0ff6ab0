import { type RefObject, useEffect } from 'react';
import { RestartingTimer, systemClock } from '../../../shared/concurrency';
import { onUserPresence } from '../../foundation/kit';

/** Hiding a screen or covering the pane fires no event, so the state is reported repeatedly. */
const REPORT_INTERVAL_MS = 1000;
const RESIZE_PAUSE_MS = 250;

function isLaidOut(element: HTMLElement | null): boolean {
  if (!element) return true;
  const { width, height } = element.getBoundingClientRect();
  return width > 0 && height > 0 && element.getClientRects().length > 0;
}

function report(chatId: number | null, container: HTMLElement | null): void {
  window.zulvo.notifications.setActiveChat({
    chatId,
    visible: document.visibilityState === 'visible' && isLaidOut(container),
    focused: document.hasFocus(),
  });
}

/** Tells the main process which chat is visible, so that it does not show notifications for that chat. */
export function useActiveChatReporter(chatId: number, containerRef: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const reportChat = () => report(chatId, containerRef.current);
    const stopListening = onUserPresence(reportChat);
    const repeat = setInterval(reportChat, REPORT_INTERVAL_MS);
    const afterResize = new RestartingTimer(systemClock, RESIZE_PAUSE_MS, reportChat);

    window.addEventListener('resize', afterResize.restart);
    reportChat();

    return () => {
      stopListening();
      window.removeEventListener('resize', afterResize.restart);
      clearInterval(repeat);
      afterResize.cancel();
      report(null, null);
    };
  }, [chatId, containerRef]);
}
