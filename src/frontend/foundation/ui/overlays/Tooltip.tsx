import { Tooltip as Kit } from 'radix-ui';
import { createContext, type ReactElement, type ReactNode, useContext } from 'react';
import styles from './Tooltip.module.css';

/** How long the pointer rests before the first tooltip shows, in milliseconds. */
const DELAY_MS = 450;
/** After one tooltip, the next ones show at once for this long, in milliseconds. */
const SKIP_DELAY_MS = 300;

const SharesDelay = createContext(false);

/** Lets all tooltips below share one delay, so that moving along a row of buttons shows them at once. */
export function TooltipDelayProvider({ children }: { children?: ReactNode }) {
  return (
    <SharesDelay value={true}>
      <Kit.Provider delayDuration={DELAY_MS} skipDelayDuration={SKIP_DELAY_MS}>
        {children}
      </Kit.Provider>
    </SharesDelay>
  );
}

export interface TooltipProps {
  /** What the tooltip says; without it only the children are drawn. */
  content: ReactNode;
  side?: 'top' | 'right' | 'bottom' | 'left';
  /** The element explained, one that can have the focus. */
  children: ReactElement;
}

export function Tooltip({ content, side = 'top', children }: TooltipProps) {
  const sharesDelay = useContext(SharesDelay);
  if (content === undefined || content === null || content === '') return children;
  const tooltip = (
    <Kit.Root>
      <Kit.Trigger asChild>{children}</Kit.Trigger>
      <Kit.Portal>
        <Kit.Content side={side} sideOffset={6} collisionPadding={8} className={styles.tooltip}>
          {content}
        </Kit.Content>
      </Kit.Portal>
    </Kit.Root>
  );
  return sharesDelay ? tooltip : <TooltipDelayProvider>{tooltip}</TooltipDelayProvider>;
}
Tooltip.displayName = 'Tooltip';
