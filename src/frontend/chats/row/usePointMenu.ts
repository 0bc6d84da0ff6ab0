import { type MouseEvent, useState } from 'react';

const POINTER_OFFSET_PX = { x: 2, y: -6 };

interface OpenMenu<Subject> {
  point: { x: number; y: number };
  subject: Subject;
}

/** The state of a context menu about something. */
export function usePointMenu<Subject>() {
  const [menu, setMenu] = useState<OpenMenu<Subject> | null>(null);
  return {
    menu,
    open(event: MouseEvent<HTMLElement>, subject: Subject) {
      event.preventDefault();
      const point = { x: event.clientX + POINTER_OFFSET_PX.x, y: event.clientY + POINTER_OFFSET_PX.y };
      setMenu({ point, subject });
    },
    close: () => setMenu(null),
  };
}
