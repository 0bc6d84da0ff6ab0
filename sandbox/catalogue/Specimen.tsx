import type { ReactNode } from 'react';
import styles from './catalogue.module.css';

/** How a control is used; the script that takes the pictures makes the browser show this state. */
export type Touch = 'hovered' | 'pressed' | 'focused';

/** One variant or state, with its name. */
export function Specimen({
  name,
  wide = false,
  touch,
  children,
}: {
  name: string;
  wide?: boolean;
  touch?: Touch;
  children: ReactNode;
}) {
  return (
    <figure className={wide ? styles.wideSpecimen : styles.specimen}>
      <div className={styles.stage} data-touch={touch}>
        {children}
      </div>
      <figcaption className={styles.caption}>{name}</figcaption>
    </figure>
  );
}

/** Specimens that belong together, in a row or in the given number of columns. */
export function Group({
  title,
  columns,
  children,
}: {
  title: string;
  columns?: number;
  children: ReactNode;
}) {
  const grid = columns
    ? { display: 'grid', gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }
    : undefined;
  return (
    <section className={styles.group}>
      <h2 className={styles.groupTitle}>{title}</h2>
      <div className={styles.specimens} style={grid}>
        {children}
      </div>
    </section>
  );
}
