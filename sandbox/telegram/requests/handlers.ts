import type { Device } from '../device';
import type { Td } from '../td';

type Handler<Method extends Td.$FunctionName> = (
  request: Td.$FunctionInputByName[Method],
  device: Device,
) => Td.$FunctionResultByName[Method] | Promise<Td.$FunctionResultByName[Method]>;

/**
 * The handlers of a family of requests, by method. `device.account` throws the right error for
 * handlers that need an account.
 */
export type Handlers = { [Method in Td.$FunctionName]?: Handler<Method> };

export const ok: Td.ok = { _: 'ok' };
