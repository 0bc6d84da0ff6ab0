/*
 * Lets the user browse, search and pick plain and custom emoji. A typed text or a chosen category
 * feeds one search, whose results replace the sectioned list of recent, standard and installed
 * custom emoji. The toolbar and that list share the state of useSections: scrolling marks the
 * section reached, and a click on a section's button ends the search and scrolls there. Plain
 * emoji leave through onSelectEmoji, custom ones through onSelectCustomEmoji.
 */
import { Toolbar } from 'radix-ui';
import { memo, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { Clock, Emoji } from '../../../foundation/icons';
import { useFollow, useSearch } from '../../../foundation/kit';
import { ButtonGrid, EmptyState, leadInto, SearchBar } from '../../../foundation/ui';
import { CustomEmoji } from '../../../telegram/media';
import { useIsTelegramPremium, usePremiumPromptStore } from '../../../telegram/preferences';
import type { CustomEmojiChoice } from '../editor';
import { EMOJI_CATEGORIES } from './emojiCategories';
import styles from './picker.module.css';
import {
  loadEmojiCategories,
  loadInstalledStickerSets,
  searchEmojiKeywords,
  searchStickers,
  type TelegramEmojiCategory,
} from './pickerData';
import { type RecentEmoji, readRecentEmoji } from './recentEmoji';
import { type SelectSticker, StickerThumb } from './StickerThumb';
import {
  BarButton,
  CUSTOM_EMOJI_PX,
  EMOJI_COLUMNS,
  Section,
  StickerGrid,
  StickerSetBarButton,
  StickerSetSection,
} from './sections';
import { customEmojiFromSticker } from './stickerPreview';

export interface EmojiTabProps {
  onSelectEmoji(emoji: string): void;
  onSelectCustomEmoji(emoji: CustomEmojiChoice): void;
}

const SEARCH_DELAY_MS = 150;
const CUSTOM_EMOJI_SEARCH_LIMIT = 40;
const SMALL_EMOJI_PX = 28;
/** A section counts as reached when its top is this close to the top of the list. */
const SECTION_REACH_PX = 8;

export function EmojiTab({ onSelectEmoji, onSelectCustomEmoji }: EmojiTabProps) {
  const isPremium = useIsTelegramPremium();
  const showPremiumPrompt = usePremiumPromptStore((state) => state.show);
  // Read once on mount, so the buttons keep their places while the user picks several emoji in a
  // row.
  const [recent] = useState(readRecentEmoji);
  const { value: categories = [] } = useFollow('categories', { read: loadEmojiCategories });
  // Without Premium the key is null, so there is nothing to follow and the list stays empty, which
  // leaves out both the sections and their bar buttons.
  const { value: sets = [] } = useFollow(isPremium ? 'sets' : null, {
    read: () => loadInstalledStickerSets('customEmoji'),
  });

  const [text, setText] = useState('');
  const [category, setCategory] = useState<TelegramEmojiCategory | null>(null);
  // A category wins over the text and is searched without delay, since a click needs no
  // debouncing. Text is trimmed, so ' fox ' is searched as 'fox', and blank text gives null, which
  // means no search. The result is a pair that the rendering reads by position: plain emoji first,
  // custom stickers second. A category already knows its plain emoji, so only its stickers are
  // searched for.
  const found = useSearch(
    category?.emojis.join(' ') ?? (text.trim() || null),
    category ? 0 : SEARCH_DELAY_MS,
    (query) =>
      Promise.all([
        category?.emojis ?? searchEmojiKeywords(query),
        isPremium ? searchStickers('customEmoji', query, CUSTOM_EMOJI_SEARCH_LIMIT) : [],
      ]),
  );
  // Sets both sources of the query together: typing drops the category, and choosing a category
  // empties the text.
  const search = (nextText: string, nextCategory: TelegramEmojiCategory | null = null) => {
    setText(nextText);
    setCategory(nextCategory);
  };

  const sections = useSections(recent.length > 0 ? 'recent' : 'emoji');
  // No button is active during a search, because the results are not divided into sections.
  const barButton = (id: string) => ({
    active: !found && sections.active === id,
    onClick() {
      // Ends the search in the same batch of updates that sets the goal, because found emoji have
      // no section to scroll to.
      search('');
      sections.goTo(id);
    },
  });

  // Keeps its identity as long as onSelectCustomEmoji does, so that the memoized thumbs are not
  // rendered again on each scroll update.
  const selectSticker = useCallback<SelectSticker>(
    (sticker, preview) => {
      const choice = customEmojiFromSticker(sticker, preview);
      // A sticker that yields no custom emoji is ignored.
      if (choice) onSelectCustomEmoji(choice);
    },
    [onSelectCustomEmoji],
  );

  return (
    <>
      <div className={styles.search}>
        <SearchBar
          fullWidth
          aria-label="Search emoji"
          value={text}
          onSearch={search}
          onKeyDown={leadInto(sections.list)}
        />
        {text === '' && (
          <ButtonGrid aria-label="Categories" className={styles.row} style={{ minHeight: SMALL_EMOJI_PX }}>
            {categories.map((offered) => (
              <StickerThumb
                key={offered.name}
                sticker={offered.icon}
                size={SMALL_EMOJI_PX}
                label={offered.name}
                isPressed={offered === category}
                onSelect={() => search('', offered === category ? null : offered)}
              />
            ))}
          </ButtonGrid>
        )}
      </div>

      {found ? (
        <ButtonGrid key="results" ref={sections.list} aria-label="Found emoji" className={styles.list}>
          <StickerGrid stickers={found[1]} size={CUSTOM_EMOJI_PX} onSelect={selectSticker} />
          <EmojiGrid emojis={found[0]} onSelect={onSelectEmoji} />
          {found.every((list) => list.length === 0) && <EmptyState compact title="No emoji found." />}
        </ButtonGrid>
      ) : (
        <ButtonGrid
          key="sections"
          ref={sections.list}
          aria-label="All emoji"
          className={styles.list}
          onScroll={sections.onScroll}
        >
          {recent.length > 0 && (
            <div data-section="recent">
              <RecentSection
                recent={recent}
                onSelectEmoji={onSelectEmoji}
                onSelectCustomEmoji={onSelectCustomEmoji}
              />
            </div>
          )}
          <div data-section="emoji">
            {EMOJI_CATEGORIES.map(({ id, title, emojis }) => (
              <Section key={id} title={title}>
                <EmojiGrid emojis={emojis} onSelect={onSelectEmoji} />
              </Section>
            ))}
          </div>
          {sets.map((info) => (
            <div key={info.id} data-section={info.id}>
              <StickerSetSection info={info} size={CUSTOM_EMOJI_PX} onSelect={selectSticker} />
            </div>
          ))}
        </ButtonGrid>
      )}

      <Toolbar.Root aria-label="Emoji sections" className={styles.bar}>
        {recent.length > 0 && (
          <BarButton label="Recently used" {...barButton('recent')}>
            <Clock size={20} />
          </BarButton>
        )}
        <BarButton label="Emoji" {...barButton('emoji')}>
          <Emoji size={20} />
        </BarButton>
        {sets.map((info) => (
          <StickerSetBarButton key={info.id} info={info} {...barButton(info.id)} />
        ))}
        {!isPremium && (
          <BarButton
            label="Custom emoji (Premium)"
            title="Custom emoji with Telegram Premium"
            onClick={() => showPremiumPrompt('customEmoji')}
          >
            ✨
          </BarButton>
        )}
      </Toolbar.Root>
    </>
  );
}

/** Synchronizes the bar and the list; the list's children have their ids in `data-section`. */
function useSections(first: string) {
  const list = useRef<HTMLDivElement>(null);
  const [active, setActive] = useState(first);
  // An object and not a bare id: each goTo creates a new one, so a second click on the same button
  // runs the effect and scrolls again. An equal string would change nothing.
  const [goal, setGoal] = useState<{ id: string } | null>(null);

  // After rendering, because search results may have replaced the list.
  useLayoutEffect(() => {
    const section = sectionsOf(list.current).find(({ dataset }) => dataset.section === goal?.id);
    // The offset is right only if the list is the offset parent of its sections, since offsetTop
    // is measured from there.
    if (section) list.current?.scrollTo({ top: section.offsetTop, behavior: 'smooth' });
  }, [goal]);

  return {
    list,
    active,
    goTo(id: string) {
      // Marks the button at once; the scroll events that follow set the active section again from
      // the position.
      setActive(id);
      setGoal({ id });
    },
    onScroll() {
      // Picks the last section that starts at or above the reach, which relies on the children
      // being in visual order. With sections at 0, 200 and 900, a scrollTop of 195 gives a reach
      // of 203, so the one at 200 is active. At 191 the reach is 199 and the first still is.
      const reach = (list.current?.scrollTop ?? 0) + SECTION_REACH_PX;
      setActive(
        sectionsOf(list.current).findLast(({ offsetTop }) => offsetTop <= reach)?.dataset.section ?? first,
      );
    },
  };
}

/**
 * Gives an empty array while no list is mounted, so callers need no check of their own.
 */
const sectionsOf = (list: HTMLElement | null) => [...(list?.children ?? [])] as HTMLElement[];

/**
 * Memoized because scrolling changes the tab's state often; this helps only while the caller
 * passes the same array and handler.
 */
const EmojiGrid = memo(function EmojiGrid({
  emojis,
  onSelect,
}: {
  /**
   * Each emoji is also its button's key, so the list must not hold one twice.
   */
  emojis: readonly string[];
  onSelect(emoji: string): void;
}) {
  // Nearly two thousand glyphs are slow to lay out, so a grid outside the view only reserves its space.
  const height = Math.ceil(emojis.length / EMOJI_COLUMNS) * CUSTOM_EMOJI_PX;
  // The reserved height has to match the real one, or later sections move as grids come into view
  // and the offsets used for scrolling change. A part-filled row counts in full: 20 emoji in rows
  // of 8 would reserve 3 rows.
  return (
    <div className={styles.emojiGrid} style={{ contentVisibility: 'auto', containIntrinsicHeight: height }}>
      {emojis.map((emoji) => (
        <button
          key={emoji}
          type="button"
          tabIndex={-1}
          className={styles.emoji}
          onClick={() => onSelect(emoji)}
        >
          {emoji}
        </button>
      ))}
    </div>
  );
});

/**
 * The key joins both fields because one emoji can appear as a plain and as a custom entry. An
 * entry with a customEmojiId is drawn and selected as custom, with its emoji as the fallback; its
 * previewUrl is null because no preview is at hand here.
 */
function RecentSection({
  recent,
  onSelectEmoji,
  onSelectCustomEmoji,
}: EmojiTabProps & { recent: RecentEmoji[] }) {
  return (
    <Section title="Recently used">
      <div className={styles.emojiGrid}>
        {recent.map(({ emoji, customEmojiId }) => (
          <button
            key={`${emoji}:${customEmojiId}`}
            type="button"
            tabIndex={-1}
            className={styles.emoji}
            aria-label={emoji}
            onClick={() =>
              customEmojiId
                ? onSelectCustomEmoji({ customEmojiId, emoji, previewUrl: null })
                : onSelectEmoji(emoji)
            }
          >
            {customEmojiId ? (
              <CustomEmoji customEmojiId={customEmojiId} size={SMALL_EMOJI_PX} fallback={emoji} />
            ) : (
              emoji
            )}
          </button>
        ))}
      </div>
    </Section>
  );
}
