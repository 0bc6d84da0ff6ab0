import { type ReactElement, type ReactNode, type SVGAttributes, useId } from 'react';
import type { Drawing, Shape } from './drawings';

/** All other attributes are passed to the SVG element. */
export interface IconProps extends SVGAttributes<SVGSVGElement> {
  /** Width and height in pixels: 24 unless given. */
  size?: number;
  /** Colour of strokes and solid parts; `currentColor` unless given. */
  color?: string;
  /** In twentieths of the icon's size, whatever its coordinate system: 1.5 unless given. */
  strokeWidth?: number | string;
}

export interface FillableIconProps extends IconProps {
  filled?: boolean;
}

export type IconComponent<Props = IconProps> = ((props: Props) => ReactElement) & { displayName?: string };

/** Side of the square that most icons are drawn in; some use a larger one. */
const COMMON_SIDE = 20;

interface IconFrameProps extends IconProps {
  /** Width and height of the drawing's coordinate system. */
  box: readonly [width: number, height: number];
}

/** The SVG element of every icon. Without an accessible name it is hidden from assistive technology. */
export function IconFrame({
  box: [width, height],
  size = 24,
  strokeWidth = 1.5,
  children,
  ...attributes
}: IconFrameProps) {
  const isNamed = attributes.role || attributes['aria-label'] || attributes['aria-labelledby'];
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: named by its caller, or else hidden
    <svg
      width={size}
      height={(size * height) / width}
      viewBox={`0 0 ${width} ${height}`}
      fill="none"
      stroke="currentColor"
      strokeWidth={strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden={isNamed ? undefined : true}
      {...attributes}
    >
      {width > COMMON_SIDE ? (
        // Strokes would look thinner in a larger square; this scales them to match the other icons.
        <g strokeWidth={(Number(strokeWidth) * width) / COMMON_SIDE}>{children}</g>
      ) : (
        children
      )}
    </svg>
  );
}

export function drawShapes(shapes: readonly Shape[]): ReactNode {
  return shapes.map((shape) => {
    const path = typeof shape === 'string' ? { d: shape } : shape;
    return <path key={path.d} {...path} />;
  });
}

export function createIcon(displayName: string, drawing: Drawing): IconComponent<FillableIconProps> {
  const draw = (props: FillableIconProps) => <DrawnIcon drawing={drawing} {...props} />;
  return Object.assign(draw, { displayName });
}

function DrawnIcon({ drawing, filled = false, ...props }: FillableIconProps & { drawing: Drawing }) {
  const { box: side = COMMON_SIDE, shapes, filled: filledLook, clipped } = drawing;
  const insideFill = filled && filledLook === 'inside' ? 'currentColor' : 'none';
  const content = drawShapes(filled && typeof filledLook === 'object' ? filledLook : shapes);
  return (
    <IconFrame box={[side, side]} fill={insideFill} {...props}>
      {clipped ? <Clipped side={side}>{content}</Clipped> : content}
    </IconFrame>
  );
}

function Clipped({ side, children }: { side: number; children: ReactNode }) {
  // Each drawing needs its own id: a shared one disappears when the icon that defines it is unmounted.
  const id = useId();
  return (
    <>
      <clipPath id={id}>
        <path d={`M0 0h${side}v${side}H0Z`} />
      </clipPath>
      <g clipPath={`url(#${id})`}>{children}</g>
    </>
  );
}
