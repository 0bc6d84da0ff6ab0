import { type MouseEvent, useState } from 'react';

/** Where a context menu opens, in pixels relative to the window. */
export interface MenuPoint {
  x: number;
  y: number;
}

const POINTER_OFFSET_PX = { x: 2, y: -6 };

/** Suppresses the browser's own menu. */
export function takeMenuPoint(event: MouseEvent<HTMLElement>): MenuPoint {
  event.preventDefault();
  return { x: event.clientX + POINTER_OFFSET_PX.x, y: event.clientY + POINTER_OFFSET_PX.y };
}

/** The state of a context menu for a subject. */
export function usePointMenu<Subject>() {
  const [menu, setMenu] = useState<{ point: MenuPoint; subject: Subject } | null>(null);
  return {
    menu,
    open: (event: MouseEvent<HTMLElement>, subject: Subject) =>
      setMenu({ point: takeMenuPoint(event), subject }),
    close: () => setMenu(null),
  };
}
