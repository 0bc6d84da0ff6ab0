import type { ComponentPropsWithRef } from 'react';
import { Field, type FieldProps } from './Field';

export interface TextAreaProps extends ComponentPropsWithRef<'textarea'>, FieldProps {}

/** A multi-line text field. It starts `rows` high and grows with its text, up to a limit. */
export function TextArea({
  label,
  error,
  hint,
  counter,
  fullWidth,
  containerClassName,
  id,
  className,
  rows = 3,
  style,
  ...rest
}: TextAreaProps) {
  return (
    <Field {...{ label, error, hint, counter, fullWidth, containerClassName, id, className }}>
      {(attributes) => (
        <textarea
          dir="auto"
          // Otherwise the browser keeps the text in its session files.
          autoComplete="off"
          rows={rows}
          style={{ minHeight: `calc(${rows}lh + 22px)`, ...style }}
          {...attributes}
          {...rest}
        />
      )}
    </Field>
  );
}
TextArea.displayName = 'TextArea';
