/*
 * Connects the page's notification channels to the service. Requests are answered with what the
 * service returns, while one-way messages only tell its windows about the page that sent them.
 * Each registration yields its own undo, and the caller receives a single one that covers them
 * all.
 */
import type { SendContract } from '../../core/bridge/contract';
import type { ChannelRegistry } from '../../core/ipc';
import type { ShellContents, ShellMessages, Undo } from '../../platform/shell';
import { undoAll } from '../../shared/undo';
import type { DesktopNotificationService } from './notification-service';

export interface NotificationIpcOptions {
  registry: ChannelRegistry;
  messages: ShellMessages;
  service: DesktopNotificationService;
}

/** Serves the page's notification settings, and receives which chat it shows and whether it can open one. */
export function registerNotificationIpc({ registry, messages, service }: NotificationIpcOptions): Undo {
  const { windows } = service;
  /** One-way messages count only when the program's own page sends them. */
  const hear = <C extends keyof SendContract>(
    channel: C,
    listener: (sender: ShellContents, payload: SendContract[C] | undefined) => void,
  ) =>
    messages.on(channel, (event, payload) => {
      // The cast checks nothing at run time, so the listeners narrow the payload themselves: only
      // an exact `true` counts as ready, and a missing active chat becomes an empty object.
      if (registry.isTrustedSender(event)) listener(event.sender, payload as SendContract[C] | undefined);
    });

  // A registration left out of this array would outlive the undo that the caller gets.
  const undo = [
    registry.registerIpcHandler('notifications:getPreferences', () => service.getPreferences()),
    registry.registerIpcHandler('notifications:setPreferences', (_event, patch) =>
      service.setPreferences(patch),
    ),
    registry.registerIpcHandler('notifications:testDesktopNotification', () =>
      service.showTestNotification(),
    ),
    registry.registerIpcHandler('notifications:openSystemSettings', () => service.openSystemSettings()),
    registry.registerIpcHandler('notifications:consumePendingOpenChat', (event) =>
      windows.consumePendingOpenChat(event.sender),
    ),
    hear('notifications:setRouterReady', (sender, ready) => windows.setRouterReady(sender, ready === true)),
    hear('notifications:setActiveChat', (sender, shown) => windows.setActiveChat(sender, shown ?? {})),
  ];
  return undoAll(undo);
}
