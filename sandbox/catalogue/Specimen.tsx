import type { ReactNode } from 'react';
import styles from './catalogue.module.css';

/** One variant or state, with its name. */
export function Specimen({
  name,
  wide = false,
  children,
}: {
  name: string;
  wide?: boolean;
  children: ReactNode;
}) {
  return (
    <figure className={wide ? styles.wideSpecimen : styles.specimen}>
      <div className={styles.stage}>{children}</div>
      <figcaption className={styles.caption}>{name}</figcaption>
    </figure>
  );
}

/** Specimens that belong together. */
export function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={styles.group}>
      <h2 className={styles.groupTitle}>{title}</h2>
      <div className={styles.specimens}>{children}</div>
    </section>
  );
}
