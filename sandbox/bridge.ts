// The program's own bridge, plus an interface for tests: any channel by its name, and the received events.
import { exposeBridge } from '../src/core/bridge/bridge';
import { channelKinds } from '../src/core/bridge/channel-kinds';
import type { ShellPageEnd } from '../src/platform/page-end';
import { pressRecord } from './press-record';

declare const shellPageEnd: ShellPageEnd;

exposeBridge(shellPageEnd);

for (const [channel, kind] of Object.entries(channelKinds)) {
  // Sending these back would cost more than delivering them, and distort every measurement.
  if (kind !== 'event' || channel === 'tdlib-update' || channel === 'workspace:changed') continue;
  shellPageEnd.on(channel, (_event, payload) => shellPageEnd.send('sandbox:heard', channel, payload));
}
shellPageEnd.on('account:deletionEligibility', (_event, payload) =>
  shellPageEnd.send('sandbox:heard', 'account:deletionEligibility', payload),
);

Object.defineProperty(window, 'sandbox', {
  value: {
    invoke: (channel: string, ...args: unknown[]) => shellPageEnd.invoke(channel, ...args),
    send: (channel: string, ...args: unknown[]) => shellPageEnd.send(channel, ...args),
    pressRecord,
  },
});

// Reports how long the program took until its page had an answer from the main process.
void shellPageEnd.invoke('account:getState').then(() => shellPageEnd.send('sandbox:answered'));
