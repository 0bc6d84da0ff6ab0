import { KeyedLanes } from './lanes';

const changes = new KeyedLanes();

/**
 * Changes part of a record that can only be sent whole. `send` gets the record as it is now and lays the change over
 * it, so that nothing that others have changed since is undone. Changes of the same key wait for each other.
 */
export function changeOver<Current, Answer>(
  key: string,
  read: () => Promise<Current>,
  send: (current: Current) => Answer | Promise<Answer>,
): Promise<Answer> {
  return changes.run(key, async () => send(await read()));
}
