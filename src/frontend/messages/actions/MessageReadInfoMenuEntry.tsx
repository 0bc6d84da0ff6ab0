import { ContextMenu } from 'radix-ui';
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../foundation/avatars';
import { ChevronRight, MessageBubbleDeliveredIcons } from '../../foundation/icons';
import { useFollow } from '../../foundation/kit';
import { classNames, MENU_EDGE_CLEARANCE_PX, menuLayerClass, menuStyles } from '../../foundation/ui';
import { messageKey } from '../../telegram/data';
import { useMessageActions } from '../bubble';
import styles from './MessageContextMenu.module.css';
import { formatReadDate, readReadDate, readViewers } from './readInfo';

const PREVIEWED_VIEWERS = 3;

interface EntryProps {
  message: Td.message;
}

export function MessageReadInfoMenuEntry({
  message,
  properties,
}: EntryProps & { properties: Td.messageProperties }) {
  if (properties.can_get_viewers) return <SeenByMenuItem message={message} />;
  return properties.can_get_read_date ? <ReadDateMenuItem message={message} /> : null;
}

const readTicks = (
  <span className={menuStyles.menuItemIcon}>
    <MessageBubbleDeliveredIcons read size={16} color="var(--color-text-primary)" />
  </span>
);

function ReadDateMenuItem({ message }: EntryProps) {
  const { value: readDate } = useFollow(messageKey(message), { read: () => readReadDate(message) });
  if (!readDate) return null;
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

function SeenByMenuItem({ message }: EntryProps) {
  const { onOpenUser } = useMessageActions();
  const { value: viewers = [], loading } = useFollow(messageKey(message), {
    read: () => readViewers(message),
  });
  if (!loading && viewers.length === 0) return null;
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
