import { useAppearanceStore } from '../../telegram/preferences';
import { hasReactions, MessageBubble, TimeLine } from '../bubble';
import type { ContentProps } from './contentProps';
import { LinkPreviewBlock } from './LinkPreviewBlock';
import { BodyText, Quote } from './textParts';

export function TextMessage(props: ContentProps<'messageText'>) {
  const { text, link_preview: linkPreview } = props.content;
  const bubbleMode = useAppearanceStore((state) => state.bubbleMode);
  const hasInlineTime = bubbleMode && !linkPreview && !hasReactions(props.message);
  const preview = linkPreview && <LinkPreviewBlock linkPreview={linkPreview} messageText={text} />;
  return (
    <MessageBubble {...props} hideTimestamp={hasInlineTime}>
      <Quote {...props} />
      {linkPreview?.show_above_text && preview}
      <BodyText {...props} text={text}>
        {hasInlineTime && <TimeLine {...props} place="inline" />}
      </BodyText>
      {!linkPreview?.show_above_text && preview}
    </MessageBubble>
  );
}
