interface Limits {
  maxCharacters: number;
  /** What the field takes none of, such as line breaks. */
  refused?: RegExp;
}

/**
 * For the change handler of a text field: takes back what was just typed or pasted beyond the limit, and returns the text
 * that is left. The text around it and the caret stay where they are. `before` is the text before the change.
 */
export function acceptTyped(
  field: HTMLInputElement | HTMLTextAreaElement,
  before: string,
  { maxCharacters, refused = /$^/ }: Limits,
): string {
  const accepted = (text: string) => [...text.replace(refused, '')]; // whole characters, as Telegram counts them
  const caret = field.selectionEnd ?? field.value.length;
  const typed = accepted(field.value.slice(0, caret));
  const rest = accepted(field.value.slice(caret));
  const surplus = typed.length + rest.length - maxCharacters;
  if (surplus > 0) {
    const wasTooLong = [...before].length > maxCharacters;
    if (wasTooLong) rest.splice(Math.max(0, rest.length - surplus));
    typed.splice(wasTooLong ? maxCharacters : typed.length - surplus);
  }
  const start = typed.join('');
  const text = start + rest.join('');
  if (text !== field.value) {
    field.value = text;
    field.setSelectionRange(start.length, start.length);
  }
  return text;
}
