import { useEffect, useEffectEvent } from 'react';

/**
 * Handles the Escape key for a layer that is not a dialog or menu, wherever the focus is. An unhandled Escape
 * closes the open chat. Null handles nothing.
 */
export function useEscape(onEscape: (() => void) | null): void {
  const isListening = onEscape !== null;
  const takeEscape = useEffectEvent(() => onEscape?.());
  useEffect(() => {
    if (!isListening) return;
    const takeKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
      event.preventDefault();
      takeEscape();
    };
    document.addEventListener('keydown', takeKey);
    return () => document.removeEventListener('keydown', takeKey);
  }, [isListening]);
}
