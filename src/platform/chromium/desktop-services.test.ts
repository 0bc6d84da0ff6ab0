/*
 * Runs the notification and power code against a private `dbus-daemon`, while the tests play the
 * desktop's services over a connection of their own. The bus addresses in the environment are
 * replaced before the code under test connects, so the real desktop is not touched. Each test
 * exports its methods and claims the service's name before it creates the client side.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import * as native from '@homebridge/dbus-native';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { createNotifications } from './notifications';
import { createPower } from './power';
import { hasCommand } from './run';

/** The other side of the bus: services as a desktop runs them. */
interface ServiceBus {
  name: string;
  invokeDbus(message: object, done: (error: unknown) => void): void;
  exportInterface(implementation: object, path: string, description: object): void;
  sendSignal(path: string, interfaceName: string, member: string, signature: string, body: unknown[]): void;
  connection: native.BusConnection;
}
const { createClient } = native as unknown as { createClient(options: { busAddress: string }): ServiceBus };

describe.runIf(process.platform === 'linux' && hasCommand('dbus-daemon'))(
  'services of the Linux desktop',
  () => {
    let daemon: ChildProcess;
    let services: ServiceBus;

    beforeAll(async () => {
      // `--nofork` keeps the daemon as this very child, so that killing the child ends it; the
      // printed address is the first output to arrive.
      daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
        stdio: ['ignore', 'pipe', 'ignore'],
      });
      const [address] = await once(daemon.stdout!, 'data');
      const busAddress = String(address).trim();
      vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', busAddress);
      vi.stubEnv('DBUS_SYSTEM_BUS_ADDRESS', busAddress);
      vi.stubEnv('XDG_SESSION_ID', '2');
      services = createClient({ busAddress });
    });

    afterAll(() => {
      vi.unstubAllEnvs();
      services.connection.stream.destroy();
      daemon.kill();
    });

    // Resolves once the bus has answered, so a client created afterwards finds the service under
    // its name.
    const own = (name: string) =>
      new Promise<void>((resolve, reject) => {
        services.invokeDbus({ member: 'RequestName', signature: 'su', body: [name, 0] }, (error) =>
          error ? reject(error) : resolve(),
        );
      });

    test('a notification shows plain text, is clicked and goes', async () => {
      const name = 'org.freedesktop.Notifications';
      const path = '/org/freedesktop/Notifications';
      // The 7 is the notification's id, which the signals below must carry to reach this one.
      const notify = vi.fn((..._args: unknown[]) => 7);
      services.exportInterface({ GetCapabilities: () => ['body-markup'], Notify: notify }, path, {
        name,
        methods: { GetCapabilities: ['', 'as'], Notify: ['susssasa{sv}i', 'u'] },
      });
      await own(name);

      const { notifications } = createNotifications('Zulvo', () => null);
      expect(notifications.isSupported()).toBe(true);
      const shown = notifications.show({ title: 'Ada', body: 'a < b & c', silent: true });
      const heard: string[] = [];
      shown.on('click', () => heard.push('click'));
      shown.on('close', () => heard.push('close'));
      await vi.waitFor(() => expect(notify).toHaveBeenCalled());
      // The first six arguments are compared; the hints and the timeout that follow are left open.
      expect(notify.mock.calls[0]!.slice(0, 6)).toEqual([
        'Zulvo',
        0,
        '',
        'Ada',
        'a &lt; b &amp; c',
        ['default', 'Open'],
      ]);

      // Polled: the reply to `Notify` must have arrived before the click.
      await vi.waitFor(() => {
        // May be sent several times before it is heard, so `heard` can hold more than one click;
        // the checks look for one click and for the last entry.
        services.sendSignal(path, name, 'ActionInvoked', 'us', [7, 'default']);
        expect(heard).toContain('click');
      });
      services.sendSignal(path, name, 'NotificationClosed', 'uu', [7, 2]);
      await vi.waitFor(() => expect(heard.at(-1)).toBe('close'));
    });

    test('sleep and the lock of the own session are heard', async () => {
      const name = 'org.freedesktop.login1';
      const manager = `${name}.Manager`;
      const getSession = vi.fn(() => '/org/freedesktop/login1/session/_32');
      services.exportInterface({ GetSession: getSession }, '/org/freedesktop/login1', {
        name: manager,
        methods: { GetSession: ['s', 'o'] },
      });
      await own(name);

      const power = createPower();
      // A set, because the signals below are repeated until all have arrived.
      const heard = new Set<string>();
      for (const event of ['suspend', 'lock-screen', 'unlock-screen'] as const)
        power.on(event, () => heard.add(event));
      // The body names the interface, then the changed properties with their typed values, then
      // the invalidated ones.
      const lock = (session: string, locked: boolean) =>
        services.sendSignal(
          `/org/freedesktop/login1/session/${session}`,
          'org.freedesktop.DBus.Properties',
          'PropertiesChanged',
          'sa{sv}as',
          [`${name}.Session`, [['LockedHint', ['b', locked]]], []],
        );
      await vi.waitFor(() => {
        // Session `_33` is not the one `GetSession` returned. Were its signal taken for our own,
        // `unlock-screen` would enter the set and the exact comparison could never succeed.
        lock('_33', false);
        lock('_32', true);
        services.sendSignal('/org/freedesktop/login1', manager, 'PrepareForSleep', 'b', [true]);
        expect([...heard].sort()).toEqual(['lock-screen', 'suspend']);
      });
      // However often the signals were repeated, the session's path is asked for once.
      expect(getSession).toHaveBeenCalledOnce();
    });
  },
);
