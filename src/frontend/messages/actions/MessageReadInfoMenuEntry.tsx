/*
 * Renders one entry of a message's context menu from the read info it is given: a submenu of
 * viewers, a line with the read date, or an empty placeholder. The form is picked again on each
 * render, so a row can go from loading to its final form while the menu stays open. Choosing a
 * viewer is passed on to the surrounding message actions.
 */
import { ContextMenu } from 'radix-ui';
import { useState } from 'react';
import { AvatarTelegram } from '../../foundation/avatars';
import { ChevronRight, MessageBubbleDeliveredIcons } from '../../foundation/icons';
import { classNames, MENU_EDGE_CLEARANCE_PX, menuLayerClass, menuStyles } from '../../foundation/ui';
import { useMessageActions } from '../bubble';
import styles from './MessageContextMenu.module.css';
import { formatReadDate, type MessageReadInfo } from './readInfo';

/**
 * Caps the avatars in the collapsed row; the submenu still lists every viewer.
 */
const PREVIEWED_VIEWERS = 3;

interface EntryProps {
  info: MessageReadInfo;
  /** Lists who has read the message, instead of telling when. */
  hasViewers: boolean;
}

/**
 * Shows who has read a message, or when; nothing if nobody has, or if it is not known. An entry that was still
 * loading when the menu opened keeps its place.
 */
export function MessageReadInfoMenuEntry({ info, hasViewers }: EntryProps) {
  // Initial state is fixed at mount, so this stays true after loading ends, which reading
  // `info.loading` directly would not.
  const [keepsPlace] = useState(info.loading);
  // A loading row is shown at once, but disabled. If loading ends without entries, control falls
  // through to the date and then to the placeholder.
  if (hasViewers && (info.loading || info.entries.length > 0)) return <SeenByMenuItem {...info} />;
  if (info.readDate) return <ReadDateMenuItem readDate={info.readDate} />;
  // React renders `false` as nothing, so an entry mounted with finished but empty info takes no
  // room.
  return keepsPlace && <div className={styles.vacant} />;
}

const readTicks = (
  <span className={menuStyles.menuItemIcon}>
    <MessageBubbleDeliveredIcons read size={16} color="var(--color-text-primary)" />
  </span>
);

function ReadDateMenuItem({ readDate }: { readDate: number }) {
  return (
    <>
      <ContextMenu.Separator className={menuStyles.menuSeparator} />
      <div className={classNames(menuStyles.menuItem, styles.readDate)}>
        {readTicks}
        {formatReadDate(readDate)}
      </div>
    </>
  );
}

/**
 * Seven viewers give "7 Seen" with three avatars, and a submenu of seven items. While loading, the
 * label has no number and the disabled trigger can't open an empty submenu.
 */
function SeenByMenuItem({ entries: viewers, loading }: MessageReadInfo) {
  const { onOpenUser } = useMessageActions();
  return (
    <>
      <ContextMenu.Separator className={menuStyles.menuSeparator} />
      <ContextMenu.Sub>
        <ContextMenu.SubTrigger className={menuStyles.menuItem} disabled={loading}>
          {readTicks}
          {loading ? 'Seen' : `${viewers.length} Seen`}
          <span className={styles.trailing} aria-hidden="true">
            {viewers.slice(0, PREVIEWED_VIEWERS).map(({ userId }) => (
              <AvatarTelegram key={userId} user_id={userId} size={20} />
            ))}
            <ChevronRight size={16} />
          </span>
        </ContextMenu.SubTrigger>
        <ContextMenu.Portal>
          <ContextMenu.SubContent
            className={menuLayerClass}
            sideOffset={4}
            collisionPadding={MENU_EDGE_CLEARANCE_PX}
            data-basic-menu-content="true"
          >
            <div className={menuStyles.menuSurface}>
              {viewers.map(({ userId, name }) => (
                <ContextMenu.Item
                  key={userId}
                  className={menuStyles.menuItem}
                  onSelect={() => onOpenUser(userId)}
                >
                  <AvatarTelegram user_id={userId} size={24} />
                  <span className={menuStyles.menuItemLabel}>{name}</span>
                </ContextMenu.Item>
              ))}
            </div>
          </ContextMenu.SubContent>
        </ContextMenu.Portal>
      </ContextMenu.Sub>
    </>
  );
}
