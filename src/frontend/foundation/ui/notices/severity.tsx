import { CircleCheck, CircleCross, type IconComponent, Info, Warning } from '../../icons';
import { classNames } from '../classNames';
import styles from './severity.module.css';

export type Severity = 'success' | 'warning' | 'error' | 'info';

const glyphs: Record<Severity, IconComponent> = {
  success: CircleCheck,
  warning: Warning,
  error: CircleCross,
  info: Info,
};

/** The icon before a notice's text, in the colour of its severity. */
export function SeverityGlyph({ severity }: { severity: Severity }) {
  const Glyph = glyphs[severity];
  return <Glyph size={20} className={classNames(styles.glyph, styles[severity])} />;
}
