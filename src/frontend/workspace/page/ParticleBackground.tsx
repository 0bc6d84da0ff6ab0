/*
 * Runs the animation behind the starter: a timer makes the first drawing, each drawing requests
 * the next frame, and a resize draws at once. The `Galaxy` sits in a ref, so its points and
 * rotation survive when the effect stops and starts again.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { usePersistentViewActive } from '../../foundation/ui';
import { Galaxy } from './galaxy';
import styles from './page.module.css';

/** Lets the page render before the background is built. */
const BUILD_DELAY_MS = 50;

/**
 * A slowly turning galaxy behind its children. Stops while hidden and when the user prefers reduced motion.
 */
export function ParticleBackground({ children }: { children: ReactNode }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const galaxy = useRef<Galaxy>(null);
  const isOnScreen = usePersistentViewActive();

  useEffect(() => {
    if (!isOnScreen) return;
    // A plain object that the listener changes and the loop reads, so pointer moves cause no React
    // render.
    const pointer = { x: 0, y: 0 };
    let frame = 0;
    const draw = () => {
      // A resize calls `draw` while a frame may be pending. Cancelling that frame keeps a single
      // loop running.
      cancelAnimationFrame(frame);
      const context = canvas.current?.getContext('2d');
      if (!context) return;
      galaxy.current ??= new Galaxy();
      galaxy.current.draw(context);
      // Tested after drawing, so reduced motion still gets a still picture, and a resize redraws
      // it.
      if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
      galaxy.current.advance(pointer);
      frame = requestAnimationFrame(draw);
    };
    const followPointer = ({ clientX, clientY }: PointerEvent) => {
      // Puts the window's centre at 0: with a width of 1000, a `clientX` of 750 gives 0.25.
      pointer.x = clientX / innerWidth - 0.5;
      pointer.y = clientY / innerHeight - 0.5;
    };
    const timer = setTimeout(draw, BUILD_DELAY_MS);
    addEventListener('pointermove', followPointer);
    addEventListener('resize', draw);
    return () => {
      clearTimeout(timer);
      cancelAnimationFrame(frame);
      removeEventListener('pointermove', followPointer);
      removeEventListener('resize', draw);
    };
  }, [isOnScreen]);

  return (
    <div className={styles.backdrop}>
      <canvas ref={canvas} className={styles.canvas} />
      <div className={styles.foreground}>{children}</div>
    </div>
  );
}
