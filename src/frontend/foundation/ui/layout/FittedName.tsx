import { classNames } from '../classNames';
import styles from './FittedName.module.css';

interface FittedNameProps {
  name: string;
  className?: string;
}

/** Shorter names are only cut where nothing else fits either. */
const MIN_DIVIDED_LENGTH = 12;
/** Where a name can be divided without moving its letters: before a space, or between the small letters of a long word. */
const SEAMS = [/(?<=\S)(?=\s)/gu, /(?<=\p{Ll})(?=\p{Ll})/gu];
const RIGHT_TO_LEFT = /\p{Script=Hebrew}|\p{Script=Arabic}/u;
const LEFT_TO_RIGHT = /\p{Script=Latin}|\p{Script=Cyrillic}|\p{Script=Greek}/u;

/** The two halves of a name; null for one that is drawn as a whole, since it is short or mixes both directions. */
export function halvesOf(name: string): [string, string] | null {
  if (name.length < MIN_DIVIDED_LENGTH) return null;
  if (RIGHT_TO_LEFT.test(name) && LEFT_TO_RIGHT.test(name)) return null;
  for (const seam of SEAMS) {
    seam.lastIndex = name.length / 2;
    const index = seam.exec(name)?.index;
    if (index) return [name.slice(0, index), name.slice(index)];
  }
  return null;
}

/**
 * A name in one line. If it does not fit, its middle is left out: groups are often named alike but for the end. The style
 * sheet does this without measuring, and the name stays one text.
 */
export function FittedName({ name, className }: FittedNameProps) {
  const halves = halvesOf(name);
  // The space goes with the part that is cut, so that only the ellipsis stands before the end.
  const end = halves?.[1].trimStart();
  return (
    <bdi className={classNames(styles.name, halves && styles.divided, className)} title={name}>
      {name}
      {halves && (
        <span
          aria-hidden="true"
          className={styles.halves}
          data-start={name.slice(0, name.length - (end?.length ?? 0))}
          data-end={end}
        />
      )}
    </bdi>
  );
}
