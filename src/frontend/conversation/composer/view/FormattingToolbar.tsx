/*
 * Renders the formatting buttons from one table inside a Radix toolbar, which makes the row a
 * single tab stop with the arrow keys moving between buttons. The pressed look comes from the
 * props, and a click only reports its format through onApply, so the text itself is changed by the
 * parent.
 */
import { Toolbar } from 'radix-ui';
import { Fragment, memo } from 'react';
import {
  Bold,
  Code,
  Hide,
  type IconComponent,
  Italic,
  Link,
  Strikethrough,
  Underline,
} from '../../../foundation/icons';
import type { ActiveFormats, Format } from '../editor';
import styles from './ComposerView.module.css';

/**
 * The keys are only text for the tooltip. The shortcuts are handled in composerKeys, so a change
 * has to be made in both places. Spoiler has no keys, which leaves its data-tooltip undefined and
 * the attribute out.
 */
const TOOLS: ReadonlyArray<{ format: Format; label: string; keys?: string; Icon: IconComponent }> = [
  { format: 'bold', label: 'Bold', keys: '⌘B', Icon: Bold },
  { format: 'italic', label: 'Italic', keys: '⌘I', Icon: Italic },
  { format: 'underline', label: 'Underline', keys: '⌘U', Icon: Underline },
  { format: 'strikeThrough', label: 'Strikethrough', keys: '⌘⇧X', Icon: Strikethrough },
  { format: 'link', label: 'Link', keys: '⌘K', Icon: Link },
  { format: 'code', label: 'Code', keys: '⌘⇧C', Icon: Code },
  { format: 'spoiler', label: 'Spoiler', Icon: Hide },
];

interface FormattingToolbarProps {
  formats: ActiveFormats;
  /**
   * Keeps the link button pressed while the form is open, even if the caret is not in a link.
   */
  isLinkFormOpen: boolean;
  onApply(format: Format): void;
}

export const FormattingToolbar = memo(function FormattingToolbar({
  formats,
  isLinkFormOpen,
  onApply,
}: FormattingToolbarProps) {
  return (
    <Toolbar.Root aria-label="Text formatting" className={styles.toolbar}>
      {TOOLS.map(({ format, label, keys, Icon }) => (
        <Fragment key={format}>
          {format === 'link' && <span className={styles.separator} />}
          <Toolbar.Button
            className={styles.tool}
            aria-label={label}
            data-tooltip={keys && `${label} (${keys})`}
            aria-pressed={formats[format] || (format === 'link' && isLinkFormOpen)}
            onClick={() => onApply(format)}
          >
            <Icon size={16} />
          </Toolbar.Button>
        </Fragment>
      ))}
    </Toolbar.Root>
  );
});
