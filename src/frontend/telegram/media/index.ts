/** The media of messages: their files and thumbnails, stickers, the audio player and the shared media browser. */
export { localFileUrlToPath, mapTileUrl, openLink } from './addresses';
export * from './messageMedia';
export { CustomEmoji, type CustomEmojiProps } from './stickers/CustomEmoji';
export { LottiePlayer, type LottiePlayerProps } from './stickers/LottiePlayer';
export { loadTgsAnimation } from './stickers/loadTgsAnimation';
export { StickerPicture, type StickerPictureProps } from './stickers/StickerPicture';
export { type StickerFormatKind, stickerFormatKind } from './stickers/stickerFormat';
export type { TgsAnimation } from './stickers/tgsAnimation';
export { useCompleteFileUrl } from './useCompleteFileUrl';
export { type MediaElementState, useMediaElementState } from './useMediaElementState';
export { useResolvedSenderName } from './useResolvedSenderName';
export { playVideo, playWhileInView, useLazyVisible, watchInView } from './visibility';
