import { memo, useState } from 'react';
import { fullName } from '../format';
import { useFollow } from '../kit';
import { classNames } from '../ui/classNames';
import styles from './Avatar.module.css';
import { avatarColors, avatarInitials, avatarText } from './avatarLook';
import { fetchSenderChat, fetchSenderUser, getCachedSenderChat, getCachedSenderUser } from './senderCaches';
import { useTelegramFileUrl } from './telegramFiles';

interface SmallPhoto {
  small?: { id?: number; local?: { path?: string; is_downloading_completed?: boolean } };
}

/** The fields of a Telegram user that an avatar uses. */
export interface AvatarUser {
  id: number;
  first_name?: string;
  last_name?: string;
  accent_color_id?: number;
  profile_photo?: SmallPhoto | null;
}

/** The fields of a Telegram chat that an avatar uses. */
export interface AvatarChat {
  id: number;
  title?: string;
  accent_color_id?: number;
  photo?: SmallPhoto | null;
}

export interface AvatarTelegramProps {
  user?: AvatarUser | null;
  /** Looked up when `user` is not given. */
  user_id?: number | null;
  chat?: AvatarChat | null;
  /** Looked up when `chat` is not given. */
  chat_id?: number | null;
  /** Used for the initials when Telegram does not show the user to this account. */
  name?: string;
  /** Width and height in pixels. */
  size?: number;
}

/** The avatar of a Telegram user or chat; with both, the user's. */
export const AvatarTelegram = memo(function AvatarTelegram({
  user: givenUser,
  user_id,
  chat: givenChat,
  chat_id,
  name,
  size = 40,
}: AvatarTelegramProps) {
  const user = useSender(givenUser, user_id, userSource);
  const chat = useSender(givenChat, chat_id, chatSource);

  const photo = user?.profile_photo?.small ?? chat?.photo?.small;
  const fileId = photo?.id ?? 0;
  const localPath = photo?.local?.path;
  const url = useTelegramFileUrl(fileId, localPath, {
    requireComplete: true,
    initialIsDownloaded: photo?.local?.is_downloading_completed ?? Boolean(localPath),
  });

  // After a failed load, retry only when the photo or its address changes.
  const [failedImage, setFailedImage] = useState<string>();
  const owner = user ? `user:${user.id}` : chat ? `chat:${chat.id}` : 'unknown';
  const image = `${owner}:${fileId}:${url}`;

  const style = { width: size, height: size, fontSize: size * 0.4 };
  if (url && image !== failedImage) {
    return (
      <img
        className={classNames(styles.image, styles.square)}
        style={style}
        src={url}
        alt={fullName(user) || chat?.title || 'Avatar'}
        draggable={false}
        onError={() => setFailedImage(image)}
      />
    );
  }
  const shownName = (user ? fullName(user) : chat?.title) || name;
  const { background, color } = avatarColors({
    id: user?.id ?? chat?.id ?? user_id ?? undefined,
    name: avatarInitials(shownName),
    accentColorId: user?.accent_color_id ?? chat?.accent_color_id,
  });
  return (
    <span
      className={classNames(styles.tile, styles.square, styles.lit)}
      style={{ ...style, background, color }}
    >
      {avatarText(shownName)}
    </span>
  );
});
AvatarTelegram.displayName = 'AvatarTelegram';

interface SenderSource<Sender> {
  cached(id: number): Sender | undefined;
  fetch(id: number): Promise<Sender | null>;
}

const userSource: SenderSource<AvatarUser> = { cached: getCachedSenderUser, fetch: fetchSenderUser };
const chatSource: SenderSource<AvatarChat> = { cached: getCachedSenderChat, fetch: fetchSenderChat };

/** Returns the given sender, or else the cached one for the id, followed by the freshly fetched one. */
function useSender<Sender extends { id: number }>(
  given: Sender | null | undefined,
  id: number | null | undefined,
  source: SenderSource<Sender>,
): Sender | null {
  const wantedId = given ? null : (id ?? null);
  const { value: fetched } = useFollow(wantedId, { read: () => source.fetch(wantedId!) });
  return given ?? fetched ?? (wantedId === null ? null : (source.cached(wantedId) ?? null));
}
