/** The media of messages: their files and thumbnails, stickers, the audio player and the shared media browser. */
export { localFileUrlToPath, mapTileUrl, openLink } from './addresses';
export { SharedMediaBrowser, type SharedMediaBrowserProps } from './browser/SharedMediaBrowser';
export { SHARED_MEDIA_KINDS, type SharedMediaKind } from './browser/tabs';
export { type SharedMediaCounts, useSharedMediaCounts } from './browser/useSharedMediaCounts';
export * from './messageMedia';
export { AudioPlayer, type AudioPlayerProps } from './players/AudioPlayer';
export type { VoiceWaveformProps } from './players/VoiceWaveform';
export { CustomEmoji, type CustomEmojiProps } from './stickers/CustomEmoji';
export { LottiePlayer, type LottiePlayerProps } from './stickers/LottiePlayer';
export { StickerPicture, type StickerPictureProps } from './stickers/StickerPicture';
export { type StickerFormatKind, stickerFormatKind } from './stickers/stickerFormat';
export type { TgsAnimation } from './stickers/tgsAnimation';
export * from './timeLabels';
export { useCompleteFileUrl } from './useCompleteFileUrl';
export { type MediaElementState, useMediaElementState } from './useMediaElementState';
export { openPath, type SystemOpener, useOpenWithSystem } from './useOpenWithSystem';
export { useResolvedSenderName } from './useResolvedSenderName';
export { playVideo, playWhileInView, useLazyVisible } from './visibility';
