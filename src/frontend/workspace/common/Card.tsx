import {
  type CSSProperties,
  createContext,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useContext,
  useRef,
} from 'react';
import { BasicMenu, type BasicMenuProps, classNames, OverflowMenu, Spinner } from '../../foundation/ui';
import styles from './Card.module.css';

const MenuOpenContext = createContext<(open: boolean) => void>(() => {});

interface CardProps {
  /** The accessible name. */
  label: string;
  /** Called for a click anywhere except on one of the card's own controls. */
  onClick?: () => void;
  dimmed?: boolean;
  title?: string;
  testId?: string;
  className?: string;
  style?: CSSProperties;
  children: ReactNode;
}

/** The card of a person, a chat or a subgroup. */
export function Card({ label, onClick, dimmed, title, testId, className, style, children }: CardProps) {
  const openMenus = useRef(0);
  // A press closes an open menu before the click event arrives, so the menu's state is saved at the press.
  const pressClosedMenu = useRef(false);
  const noteMenu = useCallback((open: boolean) => {
    openMenus.current = Math.max(0, openMenus.current + (open ? 1 : -1));
  }, []);

  const click = ({ target, currentTarget }: MouseEvent) => {
    const isOnCard = target instanceof Element && currentTarget.contains(target) && !target.closest('button');
    if (isOnCard && !pressClosedMenu.current) onClick?.();
  };

  return (
    <article
      aria-label={label}
      title={title}
      data-testid={testId}
      tabIndex={onClick ? 0 : undefined}
      className={classNames(styles.card, onClick && styles.clickable, dimmed && styles.dimmed, className)}
      style={style}
      onPointerDownCapture={() => {
        pressClosedMenu.current = openMenus.current > 0;
      }}
      onClick={click}
      onKeyDown={(event) => {
        if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
        event.preventDefault();
        onClick?.();
      }}
    >
      <MenuOpenContext value={noteMenu}>{children}</MenuOpenContext>
    </article>
  );
}

/** A card's menu, with three dots as its button by default. Renders nothing without items. */
export function CardMenu(menu: Pick<BasicMenuProps, 'menuItems' | 'icon' | 'ariaLabel' | 'className'>) {
  const noteMenu = useContext(MenuOpenContext);
  if (menu.menuItems.length === 0) return null;
  const Menu = menu.icon ? BasicMenu : OverflowMenu;
  return <Menu {...menu} onOpenChange={noteMenu} />;
}

interface BusyCardOverlayProps {
  isWaitingForServer: boolean;
  /** The text for the running action. */
  label?: string;
  /** The removal has succeeded, and the card fades out. */
  isDeleting?: boolean;
  children: ReactNode;
}

/** Covers a card while its removal is running. */
export function BusyCardOverlay({
  isWaitingForServer,
  label = 'Deleting...',
  isDeleting = false,
  children,
}: BusyCardOverlayProps) {
  return (
    <div className={classNames(styles.holder, isDeleting && styles.fading)}>
      <div
        className={classNames(styles.holder, isWaitingForServer && styles.blurred)}
        inert={isWaitingForServer}
      >
        {children}
      </div>
      {isWaitingForServer && (
        <div role="status" className={styles.cover}>
          <Spinner size={18} />
          {label}
        </div>
      )}
    </div>
  );
}
