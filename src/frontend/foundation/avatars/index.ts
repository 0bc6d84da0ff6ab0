/** How people and chats look everywhere: pictures, initials, colours and names. */
export { Avatar } from './Avatar';
export { AvatarStack } from './AvatarStack';
export {
  AvatarTelegram,
  type AvatarUser,
} from './AvatarTelegram';
export {
  avatarColors,
  avatarInitials,
  avatarPalette,
  avatarSolidColor,
  avatarText,
} from './avatarLook';
export { fileUrlToPath, localFileUrl, toLocalFileUrl } from './localFiles';
export {
  cachedSenderName,
  clearSenderCaches,
  fetchSenderChat,
  fetchSenderUser,
  getCachedSenderChat,
  getCachedSenderUser,
  resolveSenderName,
  senderUserName,
} from './senderCaches';
export {
  TelegramFileContext,
  type TelegramFileOptions,
  useTelegramFileUrl,
} from './telegramFiles';
