/*
 * Serves Telegram devices over a link: a create event makes a device, its updates and errors go
 * back as events marked with the client's number, and invocations are routed by that same number.
 */
import type { TelegramObject, TelegramParameters } from '../../src/telegram/port';
import type { Link } from '../link';
import type { Device } from './device';
import type { RemoteEvent } from './remote-port';

/** Makes the port available to the program at the other end of the link. */
export function servePort(createDevice: (parameters: TelegramParameters) => Device, link: Link): void {
  const devices = new Map<number, Device>();
  link.on('telegram:create', ({ client, parameters }: { client: number; parameters: TelegramParameters }) => {
    const device = createDevice(parameters);
    const tell = (event: RemoteEvent) => link.emit('telegram:event', { client, ...event });
    devices.set(client, device);
    device.onUpdate((update) => tell({ kind: 'update', update }));
    device.onError((error) => {
      // Only the code and message cross the link, not the error object itself.
      const { code, message } = error as { code: number; message: string };
      tell({ kind: 'error', code, message });
    });
  });
  // A lost link drops every device, since nobody is left to close them.
  link.onClosed(() => {
    for (const device of devices.values()) device.drop();
  });
  link.serve('telegram:invoke', (client: number, request: TelegramObject) => {
    const device = devices.get(client);
    // A client must be created before its first request.
    if (!device) throw new Error('There is no such client');
    return device.invoke(request);
  });
}
