import type { KeyboardEvent } from 'react';

/** Handlers for a native button that toggle a state once per click, Space or Enter. */
export function pressToggle(checked: boolean, onChange: (checked: boolean) => void, disabled: boolean) {
  const toggle = () => {
    if (!disabled) onChange(!checked);
  };
  return {
    onClick: toggle,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key !== ' ' && event.key !== 'Enter') return;
      // The browser would follow the key with a click and toggle the state a second time.
      event.preventDefault();
      if (!event.repeat) toggle();
    },
  };
}
