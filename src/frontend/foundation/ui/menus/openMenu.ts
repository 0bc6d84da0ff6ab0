export interface OpenMenuEntry {
  /** Identifies a menu while it is mounted. */
  id: string;
  close: () => void;
}

/** The open menu; there is only one at a time. */
let openMenu: OpenMenuEntry | null = null;

/** Registers a menu as the open one and closes the previous one. */
export function registerOpenMenu(entry: OpenMenuEntry): void {
  if (openMenu && openMenu.id !== entry.id) openMenu.close();
  openMenu = entry;
}

/** Unregisters a closed menu; does nothing if another one has been opened since. */
export function unregisterOpenMenu(id: string): void {
  if (openMenu?.id === id) openMenu = null;
}

export function isAnyMenuOpen(): boolean {
  return openMenu !== null;
}
