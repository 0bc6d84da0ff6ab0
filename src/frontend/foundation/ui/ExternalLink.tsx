import type { ComponentProps } from 'react';

/** A link that leaves the program: the window's policy hands it to the system. */
export function ExternalLink(props: Omit<ComponentProps<'a'>, 'target' | 'rel'>) {
  return <a {...props} target="_blank" rel="noopener noreferrer" />;
}
