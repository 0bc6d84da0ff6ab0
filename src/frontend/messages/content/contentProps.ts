import type * as Td from 'tdlib-types';
import type { BubbleInputs } from '../bubble';

export type ContentType = Td.MessageContent['_'];
export type ContentOf<Type extends ContentType> = Extract<Td.MessageContent, { _: Type }>;

export interface ContentInputs extends BubbleInputs {
  /** The message that this one replies to, once loaded. */
  replyMessage: Td.message | null;
  isReplyMissing?: boolean;
  onJumpToMessage?: (message: Td.message) => void;
  onMentionClick?: (userId: number) => void;
}

/** The props of the renderer for one kind of content. */
export interface ContentProps<Type extends ContentType> extends ContentInputs {
  content: ContentOf<Type>;
}
