/*
 * Renders the titled sticker grids of a picker and the buttons of its toolbar. `StickerSetSection`
 * starts with the covers contained in the set's info and swaps in the full list from
 * `loadStickerSet`. `StickerGrid` reserves room for the final count from the start, so that
 * content below doesn't jump when the list grows. The bar buttons must be rendered inside a Radix
 * `Toolbar.Root`, whose context `Toolbar.Button` needs.
 */
import { Toolbar } from 'radix-ui';
import type { ReactNode, Ref } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../../foundation/kit';
import { useLazyVisible } from '../../../telegram/media';
import styles from './picker.module.css';
import { loadStickerSet } from './pickerData';
import { type SelectSticker, StickerThumb } from './StickerThumb';
import { useStickerPreviewSource } from './stickerPreview';

/** The size of a custom emoji in a grid, in pixels. */
export const CUSTOM_EMOJI_PX = 36;

export function Section({
  title,
  ref,
  children,
}: {
  title: string;
  ref?: Ref<HTMLElement>;
  children: ReactNode;
}) {
  return (
    <section ref={ref}>
      <h3 className={styles.heading}>{title}</h3>
      {children}
    </section>
  );
}

interface StickerGridProps {
  stickers: readonly Td.sticker[];
  onSelect: SelectSticker;
  /** In pixels; without it, the stickers share the width in large cells. */
  size?: number;
  /** The final number of stickers, to reserve their space. */
  fullCount?: number;
  children?: ReactNode;
}

/** The columns of `.emojiGrid` and `.stickerGrid`. */
export const EMOJI_COLUMNS = 9;
const STICKER_COLUMNS = 5;

export function StickerGrid({ stickers, onSelect, size, fullCount = 0, children }: StickerGridProps) {
  // For 20 stickers of 36 pixels, ceil(20 / 9) = 3 rows reserve 108 pixels. Without a size the
  // cell height depends on the width, so the space is a ratio instead: ceil(20 / 5) = 4 rows give
  // '5 / 4'.
  const place = size
    ? { minHeight: Math.ceil(fullCount / EMOJI_COLUMNS) * size }
    : { aspectRatio: fullCount && `${STICKER_COLUMNS} / ${Math.ceil(fullCount / STICKER_COLUMNS)}` };
  return (
    <div className={size ? styles.emojiGrid : styles.stickerGrid} style={place}>
      {stickers.map((sticker) => (
        <StickerThumb
          key={sticker.sticker.id}
          sticker={sticker}
          onSelect={onSelect}
          size={size}
          fill={!size}
        />
      ))}
      {children}
    </div>
  );
}

/** Shows the set's cover stickers, and loads the whole set only when it comes near the view. */
export function StickerSetSection({
  info,
  ...grid
}: { info: Td.stickerSetInfo } & Pick<StickerGridProps, 'onSelect' | 'size'>) {
  const [ref, isVisible] = useLazyVisible<HTMLElement>();
  const { value: set } = useFollow(isVisible ? info.id : null, { read: () => loadStickerSet(info.id) });
  // A set of 30 with 5 covers shows '+25' after them. Once the set is loaded this is 0 and the
  // label goes; if loading fails, the covers and the label stay.
  const beyondCovers = set ? 0 : info.size - info.covers.length;
  return (
    <Section ref={ref} title={info.title}>
      <StickerGrid stickers={set?.stickers ?? info.covers} fullCount={info.size} {...grid}>
        {beyondCovers > 0 && <span className={styles.more}>+{beyondCovers}</span>}
      </StickerGrid>
    </Section>
  );
}

interface BarButtonProps {
  active?: boolean;
  onClick(): void;
}

export function BarButton(props: BarButtonProps & { label: string; title?: string; children: ReactNode }) {
  // Without `active`, React leaves `aria-pressed` out, so the button is announced as a plain
  // button and not as a toggle.
  const { label, title = label, active, onClick, children } = props;
  return (
    <Toolbar.Button
      className={styles.barButton}
      aria-label={label}
      title={title}
      aria-pressed={active}
      onClick={onClick}
    >
      {children}
    </Toolbar.Button>
  );
}

export function StickerSetBarButton({ info, ...button }: BarButtonProps & { info: Td.stickerSetInfo }) {
  // Undefined when the set has no covers; the preview hook and the fallback below both accept
  // that.
  const [cover] = info.covers;
  // An `img` element can't show the 'webm' and 'tgs' modes, so those covers appear as their emoji,
  // or as a small square if they have none. The emoji also stands in while the picture has no URL
  // yet.
  const { url, mode } = useStickerPreviewSource(cover);
  return (
    <BarButton label={info.title} {...button}>
      {url && mode === 'img' ? <img src={url} alt="" draggable={false} /> : cover?.emoji || '▫\ufe0e'}
    </BarButton>
  );
}
