export interface OpenMenuEntry {
  /** Names one menu for as long as it lives. */
  id: string;
  close: () => void;
}

/** The page shows one menu at a time: this is the one. */
let openMenu: OpenMenuEntry | null = null;

/** Makes a menu the open one and closes the one that was open before. */
export function registerOpenMenu(entry: OpenMenuEntry): void {
  if (openMenu && openMenu.id !== entry.id) openMenu.close();
  openMenu = entry;
}

/** Tells that a menu is no longer open; a menu opened since then keeps its place. */
export function unregisterOpenMenu(id: string): void {
  if (openMenu?.id === id) openMenu = null;
}

export function isAnyMenuOpen(): boolean {
  return openMenu !== null;
}
