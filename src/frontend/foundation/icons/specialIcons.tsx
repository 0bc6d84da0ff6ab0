import { type SVGAttributes, useId } from 'react';
import { drawShapes, type FillableIconProps, IconFrame, type IconProps } from './createIcon';
import { type Drawing, drawings } from './drawings';

const [folder, plus] = drawings.NewFolderIcon.shapes;

export function NewFolderIcon({
  filled = false,
  color,
  plusColor = filled ? '#ffffff' : (color ?? 'currentColor'),
  ...props
}: FillableIconProps & { plusColor?: string }) {
  return (
    <IconFrame box={[24, 24]} color={color} {...props}>
      <path d={folder} fill={filled ? 'currentColor' : 'none'} />
      <path d={plus} stroke={plusColor} />
    </IconFrame>
  );
}
NewFolderIcon.displayName = 'NewFolderIcon';

/** Shows what a click does: collapse the panel, or expand a collapsed one. */
export function PanelCollapse({ collapsed = false, style, ...props }: IconProps & { collapsed?: boolean }) {
  const label = collapsed ? 'Expand' : 'Collapse';
  const mirrored = collapsed ? { transform: 'scaleX(-1)' } : undefined;
  return (
    <IconFrame box={[20, 20]} role="img" aria-label={label} style={{ ...mirrored, ...style }} {...props}>
      <title>{label}</title>
      {drawShapes(drawings.PanelCollapse.shapes)}
    </IconFrame>
  );
}
PanelCollapse.displayName = 'PanelCollapse';

/** Always in its own colours: `color`, `strokeWidth` and `filled` change nothing. */
export function PremiumStar({
  color: _color,
  strokeWidth: _width,
  filled: _filled,
  ...props
}: FillableIconProps) {
  // Needs its own id: a shared gradient in a hidden part of the page would leave the other stars unpainted.
  const gradientId = `premium-star-gradient-${useId()}`;
  return (
    <IconFrame box={[24, 24]} {...props}>
      <linearGradient id={gradientId} x1="0" y1="0" x2="1" y2="1">
        <stop offset="0" stopColor="#3390EC" />
        <stop offset="1" stopColor="#8B5CF6" />
      </linearGradient>
      <path d={drawings.PremiumStar.shapes[0]} fill={`url(#${gradientId})`} stroke="none" />
    </IconFrame>
  );
}
PremiumStar.displayName = 'PremiumStar';

/** Menu icons: 20 pixels in the text colour, unless the attributes override it. */
function createMenuIcon({ box: side = 20, shapes }: Drawing) {
  return (attributes: SVGAttributes<SVGSVGElement>) => (
    <IconFrame box={[side, side]} width={20} height={20} {...attributes}>
      {drawShapes(shapes)}
    </IconFrame>
  );
}

export const VerticalDotsIcon = createMenuIcon(drawings.VerticalDotsIcon);
export const ChatBubbleIcon = createMenuIcon(drawings.ChatBubbleIcon);
export const MinusCircleIcon = createMenuIcon(drawings.MinusCircleIcon);
