/*
 * Decides from a user's emoji status and Premium flag what stands beside the name, then draws it.
 * The star has two uses: as the badge itself, and as the fallback handed to the custom emoji.
 */
import type * as Td from 'tdlib-types';
import { PremiumStar } from '../../foundation/icons';
import { CustomEmoji } from '../media';
import styles from './PremiumBadge.module.css';

type BadgeUser = Partial<Pick<Td.user, 'is_premium' | 'emoji_status'>> | null | undefined;

type PremiumBadgeKind = { kind: 'emoji'; customEmojiId: string } | { kind: 'premium' } | { kind: 'none' };

/**
 * The status is checked before the Premium flag, so it wins when both are present. A status of
 * another type falls through to the flag.
 */
function premiumBadgeKind(user: BadgeUser): PremiumBadgeKind {
  const status = user?.emoji_status?.type;
  if (status?._ === 'emojiStatusTypeCustomEmoji')
    return { kind: 'emoji', customEmojiId: status.custom_emoji_id };
  if (status?._ === 'emojiStatusTypeUpgradedGift')
    return { kind: 'emoji', customEmojiId: status.model_custom_emoji_id };
  return { kind: user?.is_premium ? 'premium' : 'none' };
}

interface PremiumBadgeProps {
  user: BadgeUser;
  /** Width and height in pixels. */
  size?: number;
}

/** Shown beside a user's name: the emoji status, or else a star for Premium users. */
export function PremiumBadge({ user, size = 18 }: PremiumBadgeProps) {
  const badge = premiumBadgeKind(user);
  if (badge.kind === 'none') return null;
  // Null without Premium, so an emoji that cannot be shown is then not replaced by a star.
  const star = user?.is_premium ? <PremiumStar size={size} role="img" aria-label="Telegram Premium" /> : null;
  return (
    <span className={styles.badge}>
      {badge.kind === 'emoji' ? (
        <CustomEmoji
          key={badge.customEmojiId}
          customEmojiId={badge.customEmojiId}
          size={size}
          fallback={star}
        />
      ) : (
        star
      )}
    </span>
  );
}
