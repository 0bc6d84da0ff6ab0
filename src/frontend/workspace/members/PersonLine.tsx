/*
 * Lays out an avatar, a name and an optional handle as one row; without an account only the avatar
 * is missing, and the text remains.
 */
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../foundation/avatars';
import styles from './members.module.css';

/** Shows which person a dialog is about. */
export function PersonLine({
  user,
  size,
  name,
  handle,
}: {
  user: Td.user | null;
  size: number;
  name: string;
  handle?: string;
}) {
  return (
    <div className={styles.personLine}>
      {user && <AvatarTelegram user={user} size={size} />}
      <div className={styles.person}>
        <p className={styles.name}>{name}</p>
        {handle && <p className={styles.handle}>{handle}</p>}
      </div>
    </div>
  );
}
