import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { isRecord } from '../../src/shared/records';
import type { TelegramObject } from '../../src/telegram/port';
import { toInstalledShape } from '../../src/telegram/tdlib';
import { askLibrary } from './library';

/**
 * The beginning of the library's error for a request that it cannot parse; one that it can parse fails
 * because there is no client.
 */
const UNREADABLE = 'Failed to parse';

/**
 * The error in a request's structure: the installed library's own parse error, or the fields that it would
 * silently ignore. Null for a valid request. Works without a network connection.
 */
export function faultOf(request: TelegramObject): string | null {
  const installed = toInstalledShape(request);
  return refusalOf(installed) ?? ignoredFields(installed, installed._)[0] ?? null;
}

function refusalOf(request: TelegramObject): string | null {
  const message = String(askLibrary(request)?.message);
  return message.startsWith(UNREADABLE) ? message : null;
}

type Fields = Map<string, string>;

let declarations: Map<string, Fields> | null = null;

/** The fields of the object, and of nested objects, that are missing in the declared type. */
function ignoredFields(value: unknown, declaredType: string): string[] {
  if (Array.isArray(value)) return value.flatMap((item) => ignoredFields(item, declaredType));
  if (!isRecord(value)) return [];
  declarations ??= readDeclarations();
  const type = String(value._ ?? declaredType);
  const fields = declarations.get(type);
  if (!fields) return [];
  return Object.entries(value).flatMap(([name, item]) => {
    if (name === '_' || item === undefined) return [];
    const fieldType = fields.get(name);
    return fieldType ? ignoredFields(item, fieldType) : [`Unknown field "${name}" of ${type}`];
  });
}

/** The fields of all types that can be sent, each with the name of its type or of its items' type. */
function readDeclarations(): Map<string, Fields> {
  const path = createRequire(import.meta.url).resolve('@prebuilt-tdlib/types/tdlib-types.d.ts');
  const found = new Map<string, Fields>();
  for (const [, type, body] of readFileSync(path, 'utf8').matchAll(objectPattern)) {
    if (!body!.includes('readonly _:')) continue; // an answer
    const fields = [...body!.matchAll(fieldPattern)];
    found.set(type!, new Map(fields.map(([, name, fieldType]) => [name!, fieldType!])));
  }
  return found;
}

const objectPattern = /^ {2}export type (\w+)(?:\$Input)? = \{\n(.*?)^ {2}\}/gms;
const fieldPattern = /^ {4}readonly (\w+)\??: (?:ReadonlyArray<)*(\w+)/gm;
