/**
 * Fills the document with a question and promises its first answer. The texts go in from top to
 * bottom, then a row of buttons; a click, or Enter where a text is asked for, settles the promise
 * with a `Reply`.
 */
export interface Question {
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultId?: number;
  /** Asks for a text as well, which begins like this. */
  text?: string;
}

export interface Reply {
  /**
   * Index into `buttons`, from 0.
   */
  button: number;
  text: string;
}

/** Runs in the dialog's window, sent there as text: it uses nothing from outside its own body. */
export function showQuestion({
  title,
  message,
  detail,
  buttons,
  defaultId = 0,
  text,
}: Question): Promise<Reply> {
  document.title = title;
  document.body.style.cssText =
    'font: 14px system-ui; margin: 20px; display: flex; flex-direction: column; gap: 12px; white-space: pre-wrap';
  const add = <T extends HTMLElement>(element: T, content = '') => {
    element.textContent = content;
    document.body.append(element);
    return element;
  };
  add(document.createElement('strong'), message);
  if (detail) add(document.createElement('div'), detail);
  // Made even when no text is asked for, since every click reads its value; only the next line
  // puts it on the page.
  const input = document.createElement('input');
  if (text !== undefined) add(input).value = text;
  const line = add(document.createElement('div'));
  line.style.cssText = 'display: flex; gap: 8px; justify-content: flex-end';
  return new Promise((resolve) => {
    for (const [button, label] of buttons.entries()) {
      const element = document.createElement('button');
      element.textContent = label;
      element.onclick = () => resolve({ button, text: input.value });
      line.append(element);
      // With a text asked for, the input takes the focus instead.
      if (button === defaultId && text === undefined) element.focus();
    }
    if (text === undefined) return;
    input.focus();
    input.onkeydown = ({ key }) => {
      // Enter counts as the first button, whatever `defaultId` says.
      if (key === 'Enter') resolve({ button: 0, text: input.value });
    };
  });
}
