/*
 * Puts a check between a click on a link and the browser. If the visible text does not fit the
 * address, the click is cancelled and a state flag mounts the dialog; confirming there opens the
 * address through openLink, while cancelling just clears the flag.
 */
import { type MouseEvent, type ReactNode, useState } from 'react';
import { isLinkAddress } from '../../../shared/web-address';
import { openLink } from '../media';
import { LinkConfirmDialog } from './LinkConfirmDialog';
import { isDeceptiveLinkText } from './linkSafety';

export interface SafeLinkProps {
  url: string;
  /** The visible text of the link. */
  displayText: string;
  className?: string;
  children: ReactNode;
}

const MIDDLE_BUTTON = 1;

/**
 * A link that asks for confirmation if its text may mislead. A URL with an unsafe scheme stays plain text.
 */
export function SafeLink({ url, displayText, className, children }: SafeLinkProps) {
  const [isAsking, setAsking] = useState(false);
  // Comes after useState because React needs the same hooks in the same order on every render,
  // also when the URL changes.
  if (!isLinkAddress(url)) return children;

  const askIfDeceptive = (event: MouseEvent) => {
    if (!isDeceptiveLinkText(displayText, url)) return;
    // Without this the browser would follow the href while the dialog is still asking.
    event.preventDefault();
    setAsking(true);
  };
  const open = () => {
    setAsking(false);
    openLink(url);
  };
  return (
    <>
      <a
        href={url}
        target="_blank"
        rel="noopener noreferrer"
        className={className}
        data-entity-type="link"
        data-entity-url={url}
        onClick={askIfDeceptive}
        onAuxClick={(event) => event.button === MIDDLE_BUTTON && askIfDeceptive(event)}
      >
        {children}
      </a>
      {isAsking && <LinkConfirmDialog url={url} onCancel={() => setAsking(false)} onOpen={open} />}
    </>
  );
}
