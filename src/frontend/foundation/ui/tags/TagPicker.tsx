/*
 * Shows the chosen tags as chips in a button and opens a pop-over over it, in which TagChooser
 * does the searching and choosing. One state, the placement, says both whether the pop-over is
 * open and where it stands. It is computed from the field and the window on opening, and is only
 * adjusted when TagChooser reports that its field has grown. While it is open, listeners on the
 * document and the window close it on a press, a scroll or a resize outside.
 */
import { Popover } from 'radix-ui';
import { useEffect, useId, useRef, useState } from 'react';
import { classNames } from '../classNames';
import { returnFocusOnClose } from '../focus/returnPath';
import floating from '../overlays/floating.module.css';
import { Chip } from './Chip';
import { type PopoverPlacement, placeOverField, raised } from './popoverPlacement';
import { type TagChoice, TagChooser } from './TagChooser';
import styles from './TagPicker.module.css';
import { sortTags } from './tagOptions';

export interface TagPickerProps extends TagChoice {
  /** Shown while nothing is chosen. */
  placeholder?: string;
  className?: string;
  'aria-label'?: string;
}

/** A field for tags from a shared vocabulary, with a pop-over to search, choose and create them. */
export function TagPicker(props: TagPickerProps) {
  const { values, placeholder = 'Empty', disabled = false, className } = props;
  // Null means closed, so the pop-over can't be open without a position.
  const [placement, setPlacement] = useState<PopoverPlacement | null>(null);
  const root = useRef<HTMLDivElement>(null);
  const popover = useRef<HTMLDivElement>(null);
  // Created here because the pop-over's focus handler needs it, but attached by TagChooser, which
  // receives it as a prop.
  const searchInput = useRef<HTMLInputElement>(null);
  // The library positions the pop-over from an anchor; this one has exactly the pop-over's position.
  const anchor = useRef({ getBoundingClientRect: () => new DOMRect() });

  const close = () => setPlacement(null);
  const placeAt = (place: PopoverPlacement) => {
    // The anchor has to change before the state does, since the render that follows positions from
    // it. Its height is 0, so a pop-over "below" it starts at `top` itself: a field at top 200
    // gives 196, and the pop-over covers the field.
    anchor.current.getBoundingClientRect = () => new DOMRect(place.left, place.top, place.width, 0);
    setPlacement(place);
  };
  const open = () =>
    placeAt(
      placeOverField(root.current!.getBoundingClientRect(), {
        width: window.innerWidth,
        height: window.innerHeight,
      }),
    );

  // The effect depends on this and not on the placement, so a pop-over that rises while open keeps
  // its listeners.
  const isOpen = placement !== null;
  useEffect(() => {
    if (!isOpen) return;
    const closeUnlessIn = (event: Event, ...inside: (HTMLElement | null)[]) => {
      if (!inside.some((element) => element?.contains(event.target as Node))) setPlacement(null);
    };
    // The field counts as inside: closing on its mousedown would let the click that follows open
    // the pop-over again.
    const onPress = (event: Event) => closeUnlessIn(event, root.current, popover.current);
    // Only the pop-over's own list may scroll. Other scrolling can move the field away from under
    // the fixed placement.
    const onScroll = (event: Event) => closeUnlessIn(event, popover.current);
    const onResize = () => setPlacement(null);
    // Listens in the capture phase, so a handler further down that stops the event can't hide the
    // press.
    document.addEventListener('mousedown', onPress, true);
    // The next frame begins by telling what was scrolled before the picker opened.
    const frame = requestAnimationFrame(() => window.addEventListener('scroll', onScroll, true));
    // The placement was computed for the old window size and is not recomputed, so the pop-over
    // closes.
    window.addEventListener('resize', onResize);
    return () => {
      document.removeEventListener('mousedown', onPress, true);
      // If the picker closes within the first frame, the scroll listener would otherwise be added
      // after this cleanup and stay.
      cancelAnimationFrame(frame);
      window.removeEventListener('scroll', onScroll, true);
      window.removeEventListener('resize', onResize);
    };
  }, [isOpen]);

  const chosen = sortTags(values);
  // The aria-label takes the place of the button's content as its name, so the chips or the
  // placeholder are tied to it as its description.
  const chipsId = useId();
  return (
    <div ref={root} className={classNames(styles.root, className)}>
      <Popover.Root open={isOpen} onOpenChange={(next) => (next ? open() : close())}>
        <Popover.Anchor virtualRef={anchor} />
        <Popover.Trigger
          aria-haspopup="listbox"
          aria-label={props['aria-label']}
          aria-describedby={chipsId}
          disabled={disabled}
          className={styles.trigger}
        >
          {chosen.length > 0 ? (
            <span id={chipsId} className={styles.selectedChips}>
              {chosen.map((option) => (
                <Chip key={option.id} option={option} />
              ))}
            </span>
          ) : (
            <span id={chipsId} className={styles.placeholder}>
              {placeholder}
            </span>
          )}
        </Popover.Trigger>
        <Popover.Portal>
          <Popover.Content
            ref={popover}
            aria-label={props['aria-label'] ?? props.noun}
            side="bottom"
            align="start"
            avoidCollisions={false}
            className={classNames(floating.surface, styles.popover)}
            style={{ width: placement?.width, maxHeight: placement?.maxHeight }}
            onInteractOutside={(event) => event.preventDefault()}
            onEscapeKeyDown={(event) => event.preventDefault()}
            onMouseDown={(event) => {
              // Clicks on or between rows must not move the focus away from the key handlers.
              if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
            }}
            onCloseAutoFocus={returnFocusOnClose}
            onOpenAutoFocus={(event) => {
              // Replaces the library's own choice of focus. preventScroll keeps the page where it
              // was when the placement was measured.
              event.preventDefault();
              searchInput.current?.focus({ preventScroll: true });
            }}
          >
            <TagChooser
              {...props}
              searchInput={searchInput}
              onFieldGrowth={(growth) => placement && placeAt(raised(placement, growth))}
              onClose={close}
            />
          </Popover.Content>
        </Popover.Portal>
      </Popover.Root>
    </div>
  );
}
TagPicker.displayName = 'TagPicker';
