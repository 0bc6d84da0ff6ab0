import type { afterPage } from './after-page';

/** An item of the menu on text fields; null for a separator. */
export type EditMenuEntry = { label: string; needsSelection: boolean } | null;

/** The browser's menu offers to search the web for the selected text, to print and to inspect: it never opens. */
export function refuseBrowserMenu(afterPageHas: typeof afterPage): void {
  addEventListener('contextmenu', (event) => afterPageHas(event, () => event.preventDefault()), true);
}

/**
 * Shows a menu for a right click on a text field, unless the page has one of its own there. It runs in a script world of
 * its own: a script of the page can neither choose from it nor reach the binding that tells the choice.
 */
export function showEditMenu(binding: string, entries: EditMenuEntry[]): void {
  const tellChoice = (globalThis as unknown as Record<string, (index: string) => void>)[binding]!;
  const textTypes = ['text', 'search', 'email', 'tel', 'url', 'password', 'number'];
  const looks = `
    :host { all: initial; color-scheme: inherit; position: fixed; inset: auto; padding: 0; border: 0; background: none; overflow: visible }
    [role=menu] { min-width: 180px; padding: 4px; border: 1px solid color-mix(in srgb, CanvasText 20%, Canvas);
      border-radius: 8px; background: Canvas; color: CanvasText; font: 13px system-ui, sans-serif;
      box-shadow: 0 4px 16px rgb(0 0 0 / 30%); cursor: default; user-select: none }
    [role=menuitem] { padding: 5px 10px; border-radius: 5px }
    [role=menuitem][aria-disabled=true] { opacity: 0.45 }
    [role=menuitem].active { background: color-mix(in srgb, CanvasText 14%, Canvas) }
    hr { margin: 4px 6px; border: 0; border-top: 1px solid color-mix(in srgb, CanvasText 20%, Canvas) }`;

  const editableField = (target: EventTarget | undefined): HTMLElement | null => {
    if (target instanceof HTMLTextAreaElement) return target.disabled ? null : target;
    if (target instanceof HTMLInputElement) {
      return target.disabled || !textTypes.includes(target.type) ? null : target;
    }
    return target instanceof HTMLElement && target.isContentEditable ? target : null;
  };
  const hasSelection = (field: HTMLElement) =>
    field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
      ? field.selectionStart === null || field.selectionStart !== field.selectionEnd
      : getSelection()?.isCollapsed === false;

  let close = () => {};

  function open(field: HTMLElement, x: number, y: number): void {
    const host = document.createElement('div');
    host.popover = 'manual'; // above everything, open dialogs too
    const root = host.attachShadow({ mode: 'open' });
    const style = new CSSStyleSheet();
    style.replaceSync(looks);
    root.adoptedStyleSheets = [style];
    const menu = root.appendChild(document.createElement('div'));
    menu.role = 'menu';
    const items = new Map<EventTarget, number>();
    const isSelected = hasSelection(field);
    entries.forEach((entry, index) => {
      const line = menu.appendChild(document.createElement(entry ? 'div' : 'hr'));
      if (!entry) return;
      line.role = 'menuitem';
      line.textContent = entry.label;
      if (entry.needsSelection && !isSelected) line.ariaDisabled = 'true';
      else items.set(line, index);
    });
    const choices = [...items.keys()] as HTMLElement[];
    let active: HTMLElement | undefined;
    let isReachedByKey = false;
    const activate = (item: HTMLElement | undefined, isByKey: boolean) => {
      active?.classList.remove('active');
      active = item;
      isReachedByKey = isByKey;
      active?.classList.add('active');
    };
    const choose = (item: HTMLElement | undefined) => {
      const index = item && items.get(item);
      if (index === undefined) return;
      close();
      tellChoice(String(index));
    };

    document.documentElement.append(host);
    host.showPopover();
    const { width, height } = menu.getBoundingClientRect();
    host.style.left = `${Math.max(0, Math.min(x, innerWidth - width))}px`;
    host.style.top = `${Math.max(0, Math.min(y, innerHeight - height))}px`;

    const ended = new AbortController();
    const { signal } = ended;
    close = () => {
      ended.abort();
      host.remove();
      close = () => {};
    };
    // The field keeps the focus and its selection, and the page gets no events from the menu.
    const keep = (event: Event) => {
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    const onPointer = (event: Event) => {
      const path = event.composedPath();
      if (!path.includes(host)) {
        if (event.type === 'pointerdown') close();
        return;
      }
      keep(event);
      const item = choices.find((choice) => path.includes(choice));
      if (event.type === 'pointermove') activate(item, false);
      if (event.type === 'click' && event.isTrusted) choose(item);
    };
    for (const type of [
      'pointerdown',
      'mousedown',
      'pointermove',
      'pointerup',
      'mouseup',
      'click',
      'contextmenu',
    ]) {
      addEventListener(type, onPointer, { capture: true, signal });
    }
    const steps: Record<string, (at: number) => number> = {
      ArrowDown: (at) => at + 1,
      ArrowUp: (at) => (at < 0 ? -1 : at - 1),
      Home: () => 0,
      End: () => -1,
    };
    addEventListener(
      'keydown',
      (event) => {
        const { key, isTrusted } = event;
        const step = steps[key];
        const isChoice = key === 'Enter' || (key === ' ' && isReachedByKey);
        // Any other key is meant for the text, in which the user writes on.
        if (step || isChoice || key === 'Escape' || key === 'Tab') keep(event);
        if (step) activate(choices.at(step(active ? choices.indexOf(active) : -1) % choices.length), true);
        else if (!isChoice) close();
        else if (isTrusted) choose(active);
      },
      { capture: true, signal },
    );
    for (const type of ['blur', 'resize', 'wheel']) addEventListener(type, () => close(), { signal });
  }

  addEventListener('contextmenu', (event) => {
    const field = editableField(event.composedPath()[0]);
    if (!field || !event.isTrusted || event.defaultPrevented || entries.length === 0) return;
    event.preventDefault();
    close();
    open(field, event.clientX, event.clientY);
  });
}
