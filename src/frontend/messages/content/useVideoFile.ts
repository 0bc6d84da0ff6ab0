import type { SyntheticEvent } from 'react';
import type * as Td from 'tdlib-types';
import type { TelegramFileOptions } from '../../foundation/avatars';
import { useMediaElementState } from '../../telegram/media';
import { wholeFile } from './mediaFrame';

/** The file of a video, with the props for its video element. */
export function useVideoFile(file: Td.file, mode: TelegramFileOptions['mode']) {
  const media = useMediaElementState(file.id, file.local.path, mode, wholeFile(file));
  // If the browser can't decode the picture, it plays only the sound and reports no error.
  const failIfBlind = ({ currentTarget: video }: SyntheticEvent<HTMLVideoElement>) =>
    video.videoWidth > 0 ? media.handleLoadedData() : media.handleError();
  return {
    ...media,
    /** Null while there is nothing to play. */
    element:
      media.url && !media.hasError
        ? { src: media.url, playsInline: true, onLoadedData: failIfBlind, onError: media.handleError }
        : null,
  };
}

export type VideoFile = ReturnType<typeof useVideoFile>;
