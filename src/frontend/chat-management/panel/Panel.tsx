import { type ReactNode, type Ref, useRef } from 'react';
import { Close } from '../../foundation/icons';
import {
  Button,
  classNames,
  type FormProps,
  GradientSurface,
  IconButton,
  NameBar,
  submitOnEnter,
  useFocusWhen,
} from '../../foundation/ui';
import styles from './Panel.module.css';

interface PanelProps {
  /** The name of the person or group. */
  name?: string;
  /** Shown before the close button. */
  actions?: ReactNode;
  onClose?: () => void;
  /** Makes the panel a form, whose buttons stay visible below the scrolling body. */
  form?: FormProps;
  /** Whether the panel takes the place of a form. It then gets the focus itself, so that another Enter presses nothing. */
  followsForm?: boolean;
  /** Keeps a fixed height while the content loads. */
  tall?: boolean;
  bodyRef?: Ref<HTMLDivElement>;
  children: ReactNode;
}

/** A column about one person or group, with its own surface and scrolling. */
export function Panel({
  name,
  actions,
  onClose,
  form,
  followsForm = false,
  tall,
  bodyRef,
  children,
}: PanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  useFocusWhen(followsForm, () => panel.current!.focus({ preventScroll: true, focusVisible: false }));
  return (
    <GradientSurface
      ref={panel}
      tabIndex={followsForm ? -1 : undefined}
      variant="purple"
      className={classNames(styles.panel, tall && styles.tall)}
      onKeyDown={form && submitOnEnter(form)}
    >
      {(actions || onClose) && (
        <NameBar name={name ?? ''} className={styles.bar}>
          {actions}
          {onClose && (
            <IconButton type="button" size="sm" aria-label="Close" onClick={() => onClose()}>
              <Close />
            </IconButton>
          )}
        </NameBar>
      )}
      <div ref={bodyRef} className={styles.body}>
        {children}
      </div>
      {form && (
        <div className={styles.footer}>
          <PanelButtons>
            <Button variant="secondary" onClick={form.onCancel}>
              Cancel
            </Button>
            <Button busy={form.busy} disabled={form.submitDisabled} onClick={form.onSubmit}>
              {form.submitLabel}
            </Button>
          </PanelButtons>
        </div>
      )}
    </GradientSurface>
  );
}

interface PanelHeadProps {
  picture: ReactNode;
  name?: string;
  badge?: ReactNode;
  /** The muted line below the name. */
  children?: ReactNode;
}

export function PanelHead({ picture, name, badge, children }: PanelHeadProps) {
  return (
    <div className={styles.head}>
      {picture}
      {name !== undefined && (
        <h2 className={styles.name}>
          <bdi>{name}</bdi>
          {badge}
        </h2>
      )}
      <div className={styles.subtitle}>{children}</div>
    </div>
  );
}

/** Buttons that share a line evenly. */
export function PanelButtons({ children }: { children: ReactNode }) {
  return <div className={styles.buttons}>{children}</div>;
}

/** One detail, such as a phone number, after its icon. */
export function PanelInfoRow({ icon, children }: { icon: ReactNode; children: ReactNode }) {
  return (
    <div className={styles.infoRow}>
      <span className={styles.infoIcon}>{icon}</span>
      <div className={styles.infoText}>{children}</div>
    </div>
  );
}
