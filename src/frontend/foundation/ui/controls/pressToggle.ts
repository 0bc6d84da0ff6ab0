import type { KeyboardEvent } from 'react';

/** Handlers that turn a press, Space or Enter on a native button into one change of its state. */
export function pressToggle(checked: boolean, onChange: (checked: boolean) => void, disabled: boolean) {
  const toggle = () => {
    if (!disabled) onChange(!checked);
  };
  return {
    onClick: toggle,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key !== ' ' && event.key !== 'Enter') return;
      // The browser would answer the key with a click of its own and change the state a second time.
      event.preventDefault();
      if (!event.repeat) toggle();
    },
  };
}
