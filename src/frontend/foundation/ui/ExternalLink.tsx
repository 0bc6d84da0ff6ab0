import type { ComponentProps } from 'react';

/** A link that opens in the system's browser; the window's navigation policy takes care of that. */
export function ExternalLink(props: Omit<ComponentProps<'a'>, 'target' | 'rel'>) {
  return <a {...props} target="_blank" rel="noopener noreferrer" />;
}
