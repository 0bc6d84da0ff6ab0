/*
 * Filters the emoji groups by the search text on each render and reports the chosen character to
 * its parent, which decides what follows. The search text is the only state; the picker remembers
 * no selection.
 */
import { useRef, useState } from 'react';
import { nameMatcher } from '../../../shared/fold';
import { ButtonGrid, leadInto, SearchBar } from '../../foundation/ui';
import { EMOJI_GROUPS } from '../../telegram/emoji';
import styles from './quick-links.module.css';

/** The system's own emoji glyphs by group, with a search over their names. */
export function QuickLinkEmojiPicker({ onEmojiSelect }: { onEmojiSelect(emoji: string): void }) {
  const [text, setText] = useState('');
  // Given to `leadInto`, so that the search field's key handler can reach the grid. The emoji
  // buttons are rendered with a `tabIndex` of -1, which leaves them out of the Tab order.
  const list = useRef<HTMLDivElement>(null);
  const matches = nameMatcher(text);
  // Groups with no match are dropped, so no heading stands over an empty section; when none
  // remains, the message is shown instead.
  const found = EMOJI_GROUPS.map(({ name, emojis }) => ({
    name,
    emojis: emojis.filter((emoji) => matches(emoji.name)),
  })).filter(({ emojis }) => emojis.length > 0);
  return (
    <>
      <SearchBar
        autoFocus
        fullWidth
        aria-label="Search emoji"
        value={text}
        onSearch={setText}
        onKeyDown={leadInto(list)}
      />
      <ButtonGrid ref={list} aria-label="Emoji" className={styles.emojiList}>
        {found.length === 0 && <p className={styles.note}>No emoji found.</p>}
        {found.map(({ name, emojis }) => (
          <section key={name} aria-label={name} className={styles.emojiGroup}>
            <h3 className={styles.note}>{name}</h3>
            {emojis.map(({ emoji, name: label }) => (
              <button
                key={emoji}
                type="button"
                tabIndex={-1}
                aria-label={label}
                onClick={() => onEmojiSelect(emoji)}
              >
                {emoji}
              </button>
            ))}
          </section>
        ))}
      </ButtonGrid>
    </>
  );
}
