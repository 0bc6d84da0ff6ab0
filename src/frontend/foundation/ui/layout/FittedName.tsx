import { useLayoutEffect, useRef } from 'react';
import { classNames } from '../classNames';
import styles from './FittedName.module.css';
import { shortenName } from './shortenName';

interface FittedNameProps {
  name: string;
  className?: string;
}

const canvas = document.createElement('canvas');

function shortFormOf(element: HTMLElement): string | null {
  if (element.scrollWidth <= element.clientWidth) return null;
  const context = canvas.getContext('2d');
  if (!context) return null;
  context.font = getComputedStyle(element).font;
  return shortenName(element.textContent, element.clientWidth, (text) => context.measureText(text).width);
}

/** All are measured before the first changes, so that the page is laid out once. */
function fitNames(elements: readonly HTMLElement[]): void {
  const shortForms = elements.map(shortFormOf);
  elements.forEach((element, index) => {
    const shortForm = shortForms[index];
    if (shortForm) element.dataset.short = shortForm;
    else delete element.dataset.short;
  });
}

const shownNames = new Set<HTMLElement>();
const observer = new ResizeObserver((entries) =>
  fitNames(entries.map(({ target }) => target as HTMLElement)),
);
// The letters of another script load when they are first needed.
document.fonts?.addEventListener('loadingdone', () => fitNames([...shownNames]));

/** A name in one line. If it does not fit, its middle is left out. It stays one text to whoever reads or copies it. */
export function FittedName({ name, className }: FittedNameProps) {
  const element = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another name is measured anew.
  useLayoutEffect(() => {
    const shown = element.current!;
    shownNames.add(shown);
    observer.observe(shown);
    return () => {
      shownNames.delete(shown);
      observer.unobserve(shown);
    };
  }, [name]);
  return (
    <bdi ref={element} className={classNames(styles.name, className)} title={name}>
      {name}
    </bdi>
  );
}
