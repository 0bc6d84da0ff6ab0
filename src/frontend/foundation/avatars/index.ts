/** How people and chats look everywhere: pictures, initials, colours and names. */
export { Avatar, type AvatarProps } from './Avatar';
export { AvatarStack, type AvatarStackProps } from './AvatarStack';
export {
  type AvatarChat,
  AvatarTelegram,
  type AvatarTelegramProps,
  type AvatarUser,
} from './AvatarTelegram';
export {
  type AvatarColors,
  type AvatarIdentity,
  avatarColors,
  avatarInitials,
  avatarPalette,
  avatarSolidColor,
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
  type UseTelegramFile,
  useTelegramFileUrl,
} from './telegramFiles';
