import type { Device } from '../device';
import type { Td } from '../td';

type Handler<Method extends Td.$FunctionName> = (
  request: Td.$FunctionInputByName[Method],
  device: Device,
) => Td.$FunctionResultByName[Method] | Promise<Td.$FunctionResultByName[Method]>;

/** What answers a family of requests, by method. A handler that needs an account refuses by asking the device for it. */
export type Handlers = { [Method in Td.$FunctionName]?: Handler<Method> };

export const ok: Td.ok = { _: 'ok' };
