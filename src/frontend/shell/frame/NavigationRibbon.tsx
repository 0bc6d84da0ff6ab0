/*
 * Draws the rail from its props alone; it holds no state and works out neither the active entry
 * nor the indicator's position. The top section walks `topSlots`, whose item slots point by index
 * into `topItems`, so both must describe the same list. A top entry is active when its index
 * equals `activeIndex`, while a bottom entry carries its own `isActive` flag.
 */
import { IconButton, Tooltip } from '../../foundation/ui';
import styles from './NavigationRibbon.module.css';
import type { NavigationItem, NavigationSlot } from './navigationSlots';

interface NavigationRibbonProps {
  topItems: readonly NavigationItem[];
  topSlots: readonly NavigationSlot[];
  bottomItems: readonly NavigationItem[];
  /** The index of the active top item; -1 for none. */
  activeIndex: number;
  /** Pixels below the top edge; null hides the indicator. */
  indicatorOffset: number | null;
}

/** The presentation of the navigation rail. */
export function NavigationRibbon({
  topItems,
  topSlots,
  bottomItems,
  activeIndex,
  indicatorOffset,
}: NavigationRibbonProps) {
  return (
    <nav className={styles.rail} aria-label="Main">
      {indicatorOffset !== null && (
        <span className={styles.indicator} style={{ translate: `0 ${indicatorOffset}px` }} />
      )}
      {topSlots.map((slot) => {
        if (slot.type === 'separator') return <hr key={slot.key} className={styles.separator} />;
        // An index beyond the end of `topItems` gives undefined, and that slot then renders
        // nothing instead of breaking the whole rail.
        const item = topItems[slot.itemIndex];
        return item && <Entry key={item.key} item={item} active={slot.itemIndex === activeIndex} />;
      })}
      <div className={styles.spacer} />
      <hr className={styles.separator} />
      {bottomItems.map((item) => (
        <Entry key={item.key} item={item} active={item.isActive ?? false} />
      ))}
    </nav>
  );
}

/**
 * When the entry is inactive, `aria-current` is left off altogether. A label also switches the
 * button to the gradient variant.
 */
function Entry({ item, active }: { item: NavigationItem; active: boolean }) {
  return (
    <Tooltip content={item.title} side="right">
      <IconButton
        type="button"
        variant={item.label ? 'gradient' : 'default'}
        aria-label={item.title}
        aria-current={active ? 'page' : undefined}
        active={active}
        className={item.avatarNode ? styles.picture : undefined}
        label={item.label}
        avatarNode={item.avatarNode}
        badge={item.badge}
        warningBadge={item.warningBadge}
        onClick={item.onClick}
      >
        {item.icon}
      </IconButton>
    </Tooltip>
  );
}
