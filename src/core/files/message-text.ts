/**
 * Turns the content of a TDLib message into a short label, its text, or both. The content's `_`
 * selects a describer from a table, and the describers read fields through one tolerant reader
 * that gives an empty string for whatever is missing, so incomplete content still yields a result.
 * A type without a describer falls back to its own text, then to its name.
 */
type Content = object;

/** The text at the end of a path through TDLib's objects, plain or formatted; empty when anything is missing. */
function textAt(value: unknown, ...path: string[]): string {
  const end = path.reduce((part, name) => (part as Record<string, unknown> | undefined)?.[name], value);
  // A formatted text such as `{ text: 'Hi' }` gives `Hi`, a plain string gives itself. `typeof
  // null` is also `object`, hence the `?.`.
  const text = typeof end === 'object' ? (end as { text?: unknown } | null)?.text : end;
  return typeof text === 'string' ? text : '';
}

function captioned(label: string, content: Content): string {
  const caption = textAt(content, 'caption');
  return caption ? `${label} ${caption}` : label;
}

const describers: Readonly<Record<string, (content: Content) => string>> = {
  messageText: (content) => textAt(content, 'text'),
  messagePhoto: (content) => captioned('[Photo]', content),
  messageVideo: (content) => captioned('[Video]', content),
  messageAnimation: (content) => captioned('[GIF]', content),
  messageAudio: (content) => captioned('[Audio]', content),
  messageDocument: (content) => captioned(`[File: ${textAt(content, 'document', 'file_name')}]`, content),
  messageVoiceNote: (content) => captioned('[Voice message]', content),
  messageVideoNote: () => '[Video message]',
  messageSticker: (content) => `[Sticker ${textAt(content, 'sticker', 'emoji')}]`,
  messageLocation: () => '[Location]',
  messageVenue: (content) => `[Venue: ${textAt(content, 'venue', 'title')}]`,
  messageContact: (content) =>
    `[Contact: ${textAt(content, 'contact', 'first_name')} ${textAt(content, 'contact', 'last_name')}]`,
  messagePoll: (content) => `[Poll: ${textAt(content, 'poll', 'question')}]`,
  messagePinMessage: () => '[Pinned a message]',
  messageChatAddMembers: () => '[Members added]',
  messageChatDeleteMember: () => '[Member removed]',
  messageChatChangeTitle: (content) => `[Changed title to "${textAt(content, 'title')}"]`,
  messageChatChangePhoto: () => '[Changed group photo]',
  messageChatDeletePhoto: () => '[Deleted group photo]',
};

/** A message's content in one line, as an exported page shows it. */
export function describeMessageForExport(content: Content | null | undefined): string {
  if (!content) return '';
  const type = textAt(content, '_');
  // An own-property check, so that a type named like an inherited member, such as `toString`, does
  // not pick up a function from the prototype.
  if (Object.hasOwn(describers, type)) return describers[type]!(content);
  // For example, `messageGame` without a text becomes `[Game]`.
  return textAt(content, 'text') || `[${type.replace('message', '')}]`;
}
