import { useEffect, useEffectEvent } from 'react';

/**
 * Takes the Escape key for a layer that is no dialog or menu, wherever the focus is: an Escape that nobody takes closes
 * the open chat. Null takes nothing.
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
