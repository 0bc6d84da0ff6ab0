/*
 * Shows a found person in the same layout as a chat row, borrowing the tile's styles. A click
 * hands the item to `onSelect` through an async action, whose busy state disables the button and
 * changes the detail text, and whose error appears below the row.
 */
import { memo, useMemo } from 'react';
import type * as Td from 'tdlib-types';
import type { UserSearchItem } from '../../../shared/telegram-records';
import { AvatarTelegram } from '../../foundation/avatars';
import { joinNames } from '../../foundation/format';
import { useAsyncAction } from '../../foundation/kit';
import { FittedName } from '../../foundation/ui';
import { parseRawJson } from '../../telegram/data';
import tile from './ChatTile.module.css';
import type { ListDensity } from './chatTraits';
import styles from './Row.module.css';

interface PersonResultRowProps {
  item: UserSearchItem;
  /**
   * Without this the button is disabled, so the row is only for display.
   */
  onSelect?(item: UserSearchItem): Promise<void> | void;
  density?: ListDensity;
}

/** A person without an existing private chat, perhaps; selecting the row opens one. */
export const PersonResultRow = memo(function PersonResultRow({
  item,
  onSelect,
  density = 'comfortable',
}: PersonResultRowProps) {
  const { user, contactDisplay, userId } = item;
  const open = useAsyncAction(() => onSelect?.(item), {
    failed: null,
    describeError: 'Could not open chat. Select this member to retry.',
  });
  // Parsed again only when the JSON text changes, so the avatar gets the same object at other
  // renders.
  const avatarUser = useMemo(() => parseRawJson<Td.user>(user.rawJson), [user.rawJson]);

  // The first non-empty value wins, and `||` also skips text that is blank after trimming. A
  // contact name of two spaces with the username `ana` gives "ana"; if everything is empty, the id
  // is used, as in "Member 42".
  const name =
    contactDisplay?.name?.trim() ||
    contactDisplay?.username?.trim() ||
    joinNames(user.firstName, user.lastName) ||
    user.username ||
    `Member ${userId}`;
  const username = contactDisplay?.username?.trim() || user.username;
  // The busy text replaces the username until the action ends.
  const detail = open.busy ? 'Opening chat…' : username ? `@${username}` : 'Open private chat';
  const isCompact = density === 'compact';

  return (
    <div className={styles.slot}>
      <button
        type="button"
        className={styles.row}
        tabIndex={-1}
        data-list-row
        data-density={density}
        disabled={open.busy || !onSelect}
        onClick={() => open.run()}
      >
        <span className={tile.tile} data-density={density}>
          <span className={tile.avatar} aria-hidden="true">
            <AvatarTelegram user={avatarUser} size={isCompact ? 32 : 48} />
          </span>
          <span className={tile.lines}>
            <span className={tile.line}>
              <FittedName className={tile.title} name={name} />
              {isCompact && (
                <span className={tile.end}>
                  <span className={tile.time}>{detail}</span>
                </span>
              )}
            </span>
            {!isCompact && <span className={tile.preview}>{detail}</span>}
          </span>
        </span>
      </button>
      {open.error && (
        <p role="alert" className={styles.alert}>
          {open.error}
        </p>
      )}
    </div>
  );
});
