/*
 * Turns a message text and its entities into inline React elements. The text is first split into
 * segments, each with one kind and a list of styles. The kind decides the inner element, such as a
 * link or mention, and the styles are then wrapped around it. Mentions become interactive only if
 * the parent passes a handler.
 */
import { type ComponentProps, Fragment, type KeyboardEvent, type ReactNode, useMemo } from 'react';
import { classNames, ExternalLink } from '../../foundation/ui';
import { CustomEmoji } from '../media';
import type { TextWithEntities } from './entityRanges';
import styles from './FormattedText.module.css';
import { openMention } from './openMention';
import { SafeLink } from './SafeLink';
import { Spoiler } from './Spoiler';
import { formattedTextSegments, type TextSegment, type TextStyle } from './segments';

type MentionHandler = (userId: number) => void;

interface FormattedTextProps {
  text: TextWithEntities;
  /** Without it, mentions are coloured but not clickable. */
  onMentionClick?: MentionHandler;
}

const CUSTOM_EMOJI_SIZE_PX = 20;

/**
 * The Record type demands an entry for each TextStyle, so a new style doesn't compile until it is
 * added here. A pre is also rendered as a code element, which is valid within inline text, and
 * gets its block look from a class.
 */
const WRAPPERS: Record<TextStyle, (content: ReactNode) => ReactNode> = {
  bold: (content) => <strong>{content}</strong>,
  italic: (content) => <em>{content}</em>,
  underline: (content) => <u>{content}</u>,
  strike: (content) => <s>{content}</s>,
  spoiler: (content) => <Spoiler>{content}</Spoiler>,
  code: (content) => <code className={styles.code}>{content}</code>,
  pre: (content) => <code className={classNames(styles.code, styles.codeBlock)}>{content}</code>,
};

/** Props that make inline text clickable like a link. */
function pressable(onPress: () => void): ComponentProps<'span'> {
  return {
    role: 'link',
    tabIndex: 0,
    onClick: onPress,
    // A span has no keyboard behaviour of its own. Enter alone activates it, as with a native
    // link; without the tab stop above, it couldn't be focused to receive the key.
    onKeyDown: (event: KeyboardEvent) => event.key === 'Enter' && onPress(),
  };
}

/** Renders one segment without its styles. */
function renderSegment(segment: TextSegment, onMentionClick?: MentionHandler): ReactNode {
  const { text } = segment;
  switch (segment.kind) {
    case 'plain':
      return text;
    case 'mention':
      // Only a username is known here, so openMention gets it together with the handler. Without a
      // handler, undefined is spread, which adds no props and leaves a plain span.
      return (
        <span
          className={styles.mention}
          data-entity-type="mention"
          data-entity-username={segment.username}
          {...(onMentionClick && pressable(() => void openMention(segment.username, onMentionClick)))}
        >
          {text}
        </span>
      );
    case 'mentionUser':
      // This segment already carries the user's id, so the handler is called directly, without
      // openMention.
      return (
        <span
          className={styles.mentionUser}
          {...(onMentionClick && pressable(() => onMentionClick(segment.user_id)))}
        >
          {text}
        </span>
      );
    case 'link':
      return (
        <SafeLink url={segment.url} displayText={text} className={styles.link}>
          {text}
        </SafeLink>
      );
    case 'email':
      // The target is built from the visible text, so the segment must contain the address and
      // nothing else; the phone case below works the same way.
      return (
        <ExternalLink href={`mailto:${text}`} className={styles.email}>
          {text}
        </ExternalLink>
      );
    case 'phone':
      return (
        <ExternalLink href={`tel:${text}`} className={styles.phone}>
          {text}
        </ExternalLink>
      );
    case 'hashtag':
    case 'command':
      return <span className={styles.hashtag}>{text}</span>;
    case 'customEmoji':
      return (
        <span className={styles.customEmoji} data-custom-emoji-id={segment.customEmojiId}>
          <CustomEmoji customEmojiId={segment.customEmojiId} size={CUSTOM_EMOJI_SIZE_PX} emoji={text} />
        </span>
      );
  }
}

/** Inline text with its entities. The element around it (`textContent`) handles line breaks and direction. */
export function FormattedText({ text, onMentionClick }: FormattedTextProps) {
  // Must stay above the early return, since hooks have to run on each render.
  // formattedTextSegments is therefore also called for an empty text.
  const segments = useMemo(() => formattedTextSegments(text), [text]);
  if (!text?.text) return null;
  // Styles are applied from last to first, so the first ends up outermost: bold then italic gives
  // a strong element around an em around the text. A segment without styles is returned as
  // rendered. The index in the key keeps two segments with the same text apart.
  return segments.map((segment, index) => (
    // With the text in the key, a spoiler is hidden again after an edit.
    // biome-ignore lint/suspicious/noArrayIndexKey: segments have no identity but their place
    <Fragment key={`${index}:${segment.text}`}>
      {segment.styles.reduceRight<ReactNode>(
        (content, style) => WRAPPERS[style](content),
        renderSegment(segment, onMentionClick),
      )}
    </Fragment>
  ));
}
