import { getTdjson } from 'prebuilt-tdlib';
import * as tdl from 'tdl';
import { isRecord } from '../../src/shared/records';
import type { TelegramObject } from '../../src/telegram/port';
import { invalid } from './refusal';
import type { Td } from './td';

let isConfigured = false;

/** The installed library's own answer to a request that needs no client. Works without a network connection. */
export function askLibrary(request: TelegramObject): TelegramObject | null {
  if (!isConfigured) tdl.configure({ tdjson: getTdjson(), verbosityLevel: 0 });
  isConfigured = true;
  return tdl.execute(request as never) as TelegramObject | null;
}

/**
 * The request with all its texts as the library passes them on to Telegram: without some characters, with others replaced by
 * spaces, and with their formats put in order. It does not trim them here.
 */
export function asPassedOn<Value>(value: Value): Value {
  return cleaned(value) as Value;
}

function cleaned(value: unknown): unknown {
  if (typeof value === 'string') return cleanText(value).text;
  if (Array.isArray(value)) return value.map(cleaned);
  if (!isRecord(value)) return value;
  if (typeof value.text === 'string' && (value._ ?? 'formattedText') === 'formattedText')
    return cleanText(value.text, value.entities);
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, UNTOUCHED_FIELDS.has(name) ? item : cleaned(item)]),
  );
}

const UNTOUCHED_FIELDS: ReadonlySet<string> = new Set(['_', 'path']);

/** `parseMarkdown` cleans texts like every other request, but would also take these for formats. */
const MARKUP = /[*_~|`[\]]/g;
const PLACEHOLDERS = /[\uf72a\uf75b\uf75d\uf75f\uf760\uf77c\uf77e]/g;
const PLACEHOLDER_OFFSET = 0xf700;

function cleanText(text: string, entities: unknown = []): Td.formattedText {
  const shift = (by: number) => (character: string) => String.fromCharCode(character.charCodeAt(0) + by);
  const hidden = text.replace(MARKUP, shift(PLACEHOLDER_OFFSET));
  const answer = askLibrary({ _: 'parseMarkdown', text: { _: 'formattedText', text: hidden, entities } });
  if (answer?._ !== 'formattedText') throw invalid(String(answer?.message));
  const formatted = answer as unknown as Td.formattedText;
  return { ...formatted, text: formatted.text.replace(PLACEHOLDERS, shift(-PLACEHOLDER_OFFSET)) };
}
