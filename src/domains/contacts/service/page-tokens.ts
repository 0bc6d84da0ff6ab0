/** The cursors of the local lists travel to the page as opaque tokens. */
import type { AttributeOptionCursor, ContactListCursor } from '../../../shared/contact-requests';
import { parseRecord } from '../../../shared/records';

export function encodeCursor(cursor: object | null | undefined): string | null {
  return cursor ? Buffer.from(JSON.stringify(cursor)).toString('base64url') : null;
}

export function decodeContactCursor(token: unknown): ContactListCursor | null {
  return decodeCursor(token, ['sortName', 'contactId']);
}

export function decodeAttributeOptionCursor(token: unknown): AttributeOptionCursor | null {
  return decodeCursor(token, ['normalizedName', 'optionId']);
}

/** Returns null, which reads the first page, unless the token holds a text for each of the fields. */
function decodeCursor<Field extends string>(token: unknown, fields: Field[]): Record<Field, string> | null {
  if (typeof token !== 'string') return null;
  const cursor = parseRecord(Buffer.from(token, 'base64url').toString());
  const isWhole = fields.every((field) => typeof cursor?.[field] === 'string'); // a name may be blank
  return isWhole ? (cursor as Record<Field, string>) : null;
}
