import type { LottiePlayer as Lottie } from 'lottie-web';
import { useEffect, useEffectEvent, useRef } from 'react';
import { follow } from '../../../foundation/kit';
import { registerHealthCounter } from '../../../foundation/observability';
import { watchInView } from '../visibility';
import styles from './stickers.module.css';
import type { TgsAnimation } from './tgsAnimation';

export interface LottiePlayerProps {
  animationData: TgsAnimation;
  onError?: (error: unknown) => void;
}

let livePlayers = 0;
registerHealthCounter('active_lottie_players', () => livePlayers);

/** The light build can't evaluate expressions, which would run code from untrusted stickers. */
const loadLibrary = async () => (await import('lottie-web/build/player/lottie_light')).default;

/** Returns a function that destroys the player. */
function startPlayer(lottie: Lottie, box: Element, animation: TgsAnimation, onError: (error: Error) => void) {
  const player = lottie.loadAnimation({
    container: box,
    renderer: 'svg',
    loop: true,
    autoplay: false,
    animationData: structuredClone(animation), // the player modifies this object
  });
  livePlayers += 1;
  // Draws only the sticker's own frames, whatever the screen's refresh rate.
  player.setSubframe(false);
  const stopListening = player.addEventListener('data_failed', () =>
    onError(new Error('Lottie animation failed')),
  );
  const stopWatching = watchInView(box, (isVisible) => (isVisible ? player.play() : player.pause()));
  return () => {
    stopWatching();
    stopListening();
    player.destroy();
    livePlayers -= 1;
  };
}

/** A looping animation that fills its parent and pauses while it is out of view. */
export function LottiePlayer({ animationData, onError }: LottiePlayerProps) {
  const box = useRef<HTMLSpanElement>(null);
  const fail = useEffectEvent((error: unknown) => onError?.(error));

  useEffect(() => {
    let destroy = () => {};
    const { dispose } = follow(
      { read: loadLibrary },
      (lottie) => {
        destroy();
        destroy = startPlayer(lottie, box.current!, animationData, fail);
      },
      fail,
    );
    return () => {
      dispose();
      destroy();
    };
  }, [animationData]);

  return <span ref={box} className={styles.lottiePlayer} aria-hidden="true" />;
}
