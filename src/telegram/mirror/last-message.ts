import { plainFileName } from '../../shared/attachment-kinds';
import { type Loose, type Td, typeName } from './td';

/** The line that a chat list shows of a message; null when there is nothing to show. */
export function describeLastMessage(message: Loose<Td.message> | null | undefined): string | null {
  const content = message?.content;
  if (!content) return null;
  const kind = typeName(content);
  if (kind === 'messageText') return (content as Loose<Td.messageText>).text?.text ?? '';
  const caption = (content as { caption?: Loose<Td.formattedText> }).caption?.text;
  if (caption) return caption;
  const fileName = kind === 'messageDocument' && (content as Loose<Td.messageDocument>).document?.file_name;
  const shownName = plainFileName(fileName ? fileName.replace(/\s+/g, ' ') : '').trim();
  return shownName ? `[${kind}] ${shownName}` : `[${kind}]`;
}
