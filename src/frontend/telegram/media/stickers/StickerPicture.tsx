import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import type * as Td from 'tdlib-types';
import { follow } from '../../../foundation/kit';
import { mediaFileRef } from '../messageMedia';
import { useCompleteFileUrl } from '../useCompleteFileUrl';
import { playWhileInView } from '../visibility';
import { LottiePlayer } from './LottiePlayer';
import { loadTgsAnimation } from './loadTgsAnimation';
import { stickerFormatKind } from './stickerFormat';
import styles from './stickers.module.css';
import type { TgsAnimation } from './tgsAnimation';

export interface StickerPictureProps {
  sticker: Pick<Td.sticker, 'sticker' | 'format'>;
  /** Shown if the sticker cannot be drawn. */
  fallback: ReactNode;
  /** Shown while it loads; the fallback by default. */
  placeholder?: ReactNode;
  /** The alternative text of a still sticker. */
  alt?: string;
  onError?: (error: unknown) => void;
}

/** Downloads a sticker of any format and fills its parent with it. */
export function StickerPicture({
  sticker,
  fallback,
  placeholder = fallback,
  alt = '',
  onError,
}: StickerPictureProps) {
  // A partial file would fail to unpack, and a failure is permanent.
  const url = useCompleteFileUrl(mediaFileRef(sticker.sticker));
  const [failedUrl, setFailedUrl] = useState<string>();
  if (!url) return placeholder;
  if (url === failedUrl) return fallback;

  const fail = (error: unknown) => {
    setFailedUrl(url);
    onError?.(error);
  };
  switch (stickerFormatKind(sticker.format)) {
    case 'tgs':
      return <VectorSticker key={url} url={url} placeholder={placeholder} onError={fail} />;
    case 'webm':
      return (
        <video
          ref={playWhileInView}
          className={styles.stickerImg}
          src={url}
          autoPlay
          loop
          muted
          playsInline
          onError={fail}
        />
      );
    case 'webp':
      return <img className={styles.stickerImg} src={url} alt={alt} draggable={false} onError={fail} />;
  }
}

interface VectorStickerProps {
  url: string;
  placeholder: ReactNode;
  onError: (error: unknown) => void;
}

function VectorSticker({ url, placeholder, onError }: VectorStickerProps) {
  const [animation, setAnimation] = useState<TgsAnimation>();
  const fail = useEffectEvent(onError);
  useEffect(() => follow({ read: () => loadTgsAnimation(url) }, setAnimation, fail).dispose, [url]);
  return animation ? <LottiePlayer animationData={animation} onError={onError} /> : placeholder;
}
