/*
 * Shows the catalogue entry whose id follows the "#" in the address, or a list of links when no
 * entry has that id. The entries are first published on `window` and the answers about people
 * installed, and then the page is rendered. A change of the hash flows through `useAddress` to
 * `Catalogue`, which picks the next entry.
 */
import { StrictMode, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import { ToastProvider, TooltipHost } from '../../src/frontend/foundation/ui';
import styles from './catalogue.module.css';
import { entries } from './entries';
import type { Step } from './entry';
import { installPeople } from './people';

declare global {
  interface Window {
    /** The catalogue's entries, for the script that takes the pictures and for tests. */
    catalogue: readonly { id: string; isWindow: boolean; steps: readonly Step[] }[];
  }
}

// The defaults are filled in here, so a script finds a boolean and an array on each entry.
window.catalogue = entries.map(({ id, isWindow = false, steps = [] }) => ({ id, isWindow, steps }));

// Comes before the first render, since avatars may ask for a user as soon as they mount.
installPeople();

/**
 * The "#" is cut off, so "#drawer" gives "drawer".
 */
function useAddress(): string {
  return useSyncExternalStore(
    (listener) => {
      window.addEventListener('hashchange', listener);
      return () => window.removeEventListener('hashchange', listener);
    },
    () => location.hash.slice(1),
  );
}

/**
 * The key mounts everything below anew for each address, so no toast or open dialog carries over.
 */
function Catalogue() {
  const address = useAddress();
  return (
    <ToastProvider key={address}>
      <Entry address={address} />
    </ToastProvider>
  );
}

function Entry({ address }: { address: string }) {
  const entry = entries.find(({ id }) => id === address);
  if (!entry) {
    return (
      <nav className={styles.list}>
        {entries.map(({ id, title }) => (
          <a key={id} href={`#${id}`}>
            {title}
          </a>
        ))}
      </nav>
    );
  }
  const { id, title, Content, isWindow } = entry;
  return isWindow ? (
    <main data-entry={id} className={styles.window}>
      <Content />
    </main>
  ) : (
    <main data-entry={id} className={styles.sheet}>
      <h1 className={styles.title}>{title}</h1>
      <Content />
    </main>
  );
}

// The page of the program never scrolls as a whole; a sheet of specimens does.
document.body.style.overflow = 'auto';

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <Catalogue />
    <TooltipHost />
  </StrictMode>,
);
