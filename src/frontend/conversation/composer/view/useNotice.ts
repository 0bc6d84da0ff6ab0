import { useCallback, useEffect, useState } from 'react';

/** A notice that disappears after a time. A new notice restarts the time; an empty text is ignored. */
export function useNotice<Value = string>(durationMs: number) {
  const [notice, setNotice] = useState<{ value: Value } | null>(null);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => setNotice(null), durationMs);
    return () => clearTimeout(timer);
  }, [notice, durationMs]);

  const show = useCallback((value: Value) => {
    if (value) setNotice({ value });
  }, []);
  return { shown: notice?.value ?? null, show, clear: () => setNotice(null) };
}
