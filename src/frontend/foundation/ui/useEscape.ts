import { useEffect, useEffectEvent } from 'react';
import { usePersistentViewActive } from './views/PersistentView';

/** The open layers, the topmost last. */
const layers: Array<() => void> = [];

document.addEventListener('keydown', (event) => {
  const close = layers.at(-1);
  if (!close || event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
  event.preventDefault();
  close();
});

/**
 * Handles the Escape key for a layer that is not a dialog or menu, wherever the focus is, while it is the topmost
 * one on screen. An unhandled Escape closes the open chat. Null handles nothing.
 */
export function useEscape(onEscape: (() => void) | null): void {
  const isListening = usePersistentViewActive() && onEscape !== null;
  const takeEscape = useEffectEvent(() => onEscape?.());
  useEffect(() => {
    if (!isListening) return;
    const layer = () => takeEscape();
    layers.push(layer);
    return () => {
      layers.splice(layers.indexOf(layer), 1);
    };
  }, [isListening]);
}
