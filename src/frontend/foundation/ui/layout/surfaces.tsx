import type { ElementType } from 'react';
import { classNames } from '../classNames';
import type { PolymorphicProps } from '../polymorphic';
import styles from './surfaces.module.css';

interface GradientSurfaceOwnProps {
  /** `purple` is the solid grey panel of most dialogs; the `stats-` ones hold figures. */
  variant?:
    | 'dark'
    | 'purple'
    | 'stats-teal'
    | 'stats-purple'
    | 'stats-blue'
    | 'stats-ownership-good'
    | 'stats-ownership-warning';
}

export type GradientSurfaceProps<Element extends ElementType = 'div'> = PolymorphicProps<
  Element,
  GradientSurfaceOwnProps
>;

/** A panel with rounded corners that clips its content. */
export function GradientSurface<Element extends ElementType = 'div'>({
  as,
  variant = 'dark',
  className,
  ...rest
}: GradientSurfaceProps<Element>) {
  const Root: ElementType = as ?? 'div';
  return <Root className={classNames(styles.gradient, styles[variant], className)} {...rest} />;
}
GradientSurface.displayName = 'GradientSurface';

export type SurfaceProps<Element extends ElementType = 'div'> = PolymorphicProps<Element, object>;

function singleLookSurface(name: string, look: string | undefined) {
  // biome-ignore lint/correctness/noComponentHookFactories: called when the module loads, once for each surface.
  function Surface<Element extends ElementType = 'div'>({ as, className, ...rest }: SurfaceProps<Element>) {
    const Root: ElementType = as ?? 'div';
    return <Root className={classNames(look, className)} {...rest} />;
  }
  Surface.displayName = name;
  return Surface;
}

/** A translucent grey panel that clips its content. */
export const GreyGlass = singleLookSurface('GreyGlass', styles.greyGlass);
/** A translucent light panel that blurs what lies behind it. */
export const WhiteGlass = singleLookSurface('WhiteGlass', styles.whiteGlass);
/** A translucent dark panel that lays its content out as a padded column. */
export const BlackGlass = singleLookSurface('BlackGlass', styles.blackGlass);
/** A column on a dark translucent background that appears sunken into the page. */
export const SubmergedGlassSurface = singleLookSurface('SubmergedGlassSurface', styles.submerged);
