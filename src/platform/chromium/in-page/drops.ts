/**
 * The browser opens a dropped file, link or picture in place of the page, also when it is dropped on some text fields.
 * Only text may be dropped without the page's doing.
 */
export function keepFilesOut(): void {
  const opened = ['Files', 'text/uri-list'];
  const refuse = (event: DragEvent) => {
    const { dataTransfer, defaultPrevented } = event;
    if (defaultPrevented || !dataTransfer?.types.some((type) => opened.includes(type))) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  };
  addEventListener('dragover', refuse);
  addEventListener('drop', refuse);
}
