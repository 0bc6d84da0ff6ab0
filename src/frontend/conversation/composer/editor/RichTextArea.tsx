import { type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { classNames } from '../../../foundation/ui';
import { Editor, type EditorOwner, type RichTextAreaHandle } from './editor';
import { type MessageField, useMessageField } from './messageField';
import styles from './RichTextArea.module.css';

interface RichTextAreaProps extends EditorOwner {
  /**
   * The text to show. Any object other than the last reported one replaces the content; Undo brings it back.
   */
  value: Td.formattedText;
  /** Identifies what is being written: another text begins with its own undo history. */
  textId?: string;
  /** Shown while the editor is empty; also its accessible name. */
  placeholder: string;
  draft: MessageField['draft'];
  spellCheck?: boolean;
  autoCorrect?: 'on' | 'off';
  className?: string;
  ref?: Ref<RichTextAreaHandle>;
}

/** The composer's text field. */
export function RichTextArea(props: RichTextAreaProps) {
  const {
    value,
    textId = '',
    draft,
    placeholder,
    spellCheck = false,
    autoCorrect = 'off',
    className,
    ref,
  } = props;
  const frame = useRef<HTMLDivElement>(null);
  const editor = useRef<Editor>(null);
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });

  useLayoutEffect(() => {
    const created = new Editor(
      frame.current!,
      latest.current.value,
      latest.current.textId ?? '',
      () => latest.current,
    );
    editor.current = created;
    return () => created.destroy();
  }, []);

  useLayoutEffect(() => editor.current?.show(value, textId), [value, textId]);

  useLayoutEffect(() => {
    editor.current?.setAttributes({
      role: 'textbox',
      'aria-multiline': 'true',
      'aria-label': placeholder,
      'data-placeholder': placeholder,
      spellcheck: String(spellCheck),
      autocorrect: autoCorrect,
      dir: 'auto',
      class: styles.editor ?? '',
    });
  }, [placeholder, spellCheck, autoCorrect]);

  useImperativeHandle(ref, () => editor.current!, []);
  useMessageField(frame, () => editor.current?.focus(), draft);

  return <div ref={frame} className={classNames(styles.frame, className)} />;
}
RichTextArea.displayName = 'RichTextArea';
