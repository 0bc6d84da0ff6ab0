import type { ComponentPropsWithRef, CSSProperties } from 'react';
import { classNames } from '../classNames';
import styles from './Slider.module.css';

export interface SliderProps extends Omit<ComponentPropsWithRef<'input'>, 'type' | 'onChange'> {
  value: number;
  min?: number;
  max?: number;
  /** Called at every step of a drag. */
  onChange: (value: number) => void;
  /** Called when the pointer or the key is released: the moment to save. */
  onCommit?: (value: number) => void;
  'aria-label': string;
}

/** A slider for a number. Set `aria-valuetext` where the number alone is not meaningful. */
export function Slider({
  value,
  min = 0,
  max = 100,
  onChange,
  onCommit,
  className,
  style,
  ...rest
}: SliderProps) {
  const share = max > min ? Math.min(1, Math.max(0, (value - min) / (max - min))) : 0;
  return (
    <input
      type="range"
      {...{ value, min, max }}
      className={classNames(styles.slider, className)}
      style={{ '--slider-share': share, ...style } as CSSProperties}
      onChange={({ currentTarget }) => onChange(currentTarget.valueAsNumber)}
      onPointerUp={({ currentTarget }) => onCommit?.(currentTarget.valueAsNumber)}
      onKeyUp={({ key, currentTarget }) =>
        /^(Arrow|Page|Home|End)/.test(key) && onCommit?.(currentTarget.valueAsNumber)
      }
      {...rest}
    />
  );
}
Slider.displayName = 'Slider';
