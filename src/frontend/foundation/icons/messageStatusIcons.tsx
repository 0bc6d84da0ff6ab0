import { IconFrame, type IconProps } from './createIcon';

// The marks beside a message's time, drawn in a view box of 15 by 11; `size` is their width.
const field = [15, 11] as const;
const DEFAULT_SIZE = 15;

const rightTick = 'M4.75 5.85l2.75 2.75 6.4-6.5';
// Leaves a gap where the other tick crosses it.
const leftTick = 'M1.1 5.85l2.75 2.75.65-.66M7.05 5.35l3.2-3.25';

/** One tick for a sent message, two for a read one. */
export function MessageBubbleDeliveredIcons({ read = false, ...props }: IconProps & { read?: boolean }) {
  return (
    <IconFrame
      box={field}
      size={DEFAULT_SIZE}
      strokeWidth={1}
      strokeLinecap="square"
      strokeLinejoin="miter"
      {...props}
    >
      <path d={rightTick} />
      {read && <path d={leftTick} />}
    </IconFrame>
  );
}
MessageBubbleDeliveredIcons.displayName = 'MessageBubbleDeliveredIcons';

/** A clock whose hands a style sheet can turn around (7.5, 5.5) by their `data-clock-hand`. */
export function MessageClockIcon(props: IconProps) {
  return (
    <IconFrame box={field} size={DEFAULT_SIZE} strokeWidth={1} {...props}>
      <circle cx={7.5} cy={5.5} r={4.75} />
      <path data-clock-hand="minute" d="M7.5 5.5V2.75" />
      <path data-clock-hand="hour" d="M7.5 5.5h1.9" />
    </IconFrame>
  );
}
MessageClockIcon.displayName = 'MessageClockIcon';

export function MessageFailedIcon({ color = 'var(--color-error)', ...props }: IconProps) {
  return (
    <IconFrame box={field} size={DEFAULT_SIZE} color={color} {...props}>
      <circle cx={7.5} cy={5.5} r={5.25} fill="currentColor" stroke="none" />
      <path d="M7.5 2.75V6M7.5 8.1v.01" stroke="#ffffff" strokeWidth={1.25} />
    </IconFrame>
  );
}
MessageFailedIcon.displayName = 'MessageFailedIcon';
