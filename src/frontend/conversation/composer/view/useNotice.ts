import { useCallback, useEffect, useState } from 'react';

/** A text that goes away by itself. Each new one restarts the time; an empty one is ignored. */
export function useNotice(durationMs: number) {
  const [notice, setNotice] = useState<{ text: string } | null>(null);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => setNotice(null), durationMs);
    return () => clearTimeout(timer);
  }, [notice, durationMs]);

  const show = useCallback((text: string) => {
    if (text) setNotice({ text });
  }, []);
  return { text: notice?.text ?? null, show, clear: () => setNotice(null) };
}
