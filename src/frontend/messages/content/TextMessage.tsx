/*
 * Shows a text with its link preview above or below it. The time stands either inline at the end
 * of the text or in the bubble's usual place; hasInlineTime switches both, so they cannot appear
 * together.
 */
import type * as Td from 'tdlib-types';
import { useAppearanceStore } from '../../telegram/preferences';
import { hasReactions, MessageBubble, TimeLine } from '../bubble';
import type { ContentProps } from './contentProps';
import { LinkPreviewBlock } from './LinkPreviewBlock';
import { BodyText } from './textParts';

/**
 * True if a code block reaches the end of the text, not counting white space after it. A text of 8
 * characters that ends in a line break is 7 long when trimmed, so a block at offset 3 with length
 * 4 counts. The prefix also matches textEntityTypePreCode.
 */
const endsWithCodeBlock = ({ text, entities }: Td.formattedText) =>
  entities.some(
    ({ type, offset, length }) =>
      type._.startsWith('textEntityTypePre') && offset + length >= text.trimEnd().length,
  );

export function TextMessage(props: ContentProps<'messageText'>) {
  const { text, link_preview: linkPreview } = props.content;
  const bubbleMode = useAppearanceStore((state) => state.bubbleMode);
  // Beside a block of code, the time would stand at its top.
  const hasInlineTime =
    bubbleMode && !linkPreview && !hasReactions(props.message) && !endsWithCodeBlock(text);
  const preview = linkPreview && <LinkPreviewBlock linkPreview={linkPreview} messageText={text} />;
  return (
    <MessageBubble {...props} hideTimestamp={hasInlineTime}>
      {linkPreview?.show_above_text && preview}
      <BodyText text={text} onMentionClick={props.onMentionClick}>
        {hasInlineTime && <TimeLine {...props} place="inline" />}
      </BodyText>
      {!linkPreview?.show_above_text && preview}
    </MessageBubble>
  );
}
