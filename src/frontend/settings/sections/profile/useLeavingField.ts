import { useEffect, useRef } from 'react';
import { useLatest } from '../../../foundation/kit';

/** Props for a field that is saved when it is left. A field that goes with its screen gets no `blur`. */
export function useLeavingField(onLeave: () => void) {
  const hasFocus = useRef(false);
  const latest = useLatest(onLeave);
  useEffect(
    () => () => {
      if (hasFocus.current) latest.current();
    },
    [latest],
  );
  return {
    onFocus() {
      hasFocus.current = true;
    },
    onBlur() {
      hasFocus.current = false;
      onLeave();
    },
  };
}
