/** The shared parts of all sign-in forms. */
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { Alert, Button, ExternalLink, Text } from '../../../foundation/ui';
import appLogoImage from '../../logo.svg';
import { formatPhoneNumber } from './formatPhoneNumber';
import styles from './SignInForm.module.css';

/**
 * What a screen passes to the frame that it shares with the others: logo, heading, fields and
 * buttons.
 */
interface SignInFormProps {
  title: string;
  subtitle: ReactNode;
  /** Called by Enter and the `SubmitButton`; neither works while that button is disabled. */
  onSubmit?(): void;
  children: ReactNode;
}

/**
 * `noValidate` turns off the browser's own validation bubbles; screens show problems through
 * `FormError` and a disabled `SubmitButton` instead.
 */
export function SignInForm({ title, subtitle, onSubmit, children }: SignInFormProps) {
  return (
    <form
      className={styles.form}
      noValidate
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page, losing the
        // sign-in state.
        event.preventDefault();
        onSubmit?.();
      }}
    >
      <div className={styles.head}>
        <img className={styles.logo} src={appLogoImage} alt="Zulvo" />
        <Text as="h1" variant="h2" className={styles.title}>
          {title}
        </Text>
        <Text variant="body-small" color="secondary" className={styles.subtitle}>
          {subtitle}
        </Text>
      </div>
      {children}
    </form>
  );
}

/**
 * Has no click handler: it works through the `onSubmit` of the form around it, so it must stand
 * inside a `SignInForm`.
 */
export function SubmitButton({ disabled, children }: { disabled?: boolean; children: ReactNode }) {
  return (
    <Button type="submit" fullWidth disabled={disabled} className={styles.submit}>
      {children}
    </Button>
  );
}

/** A button that looks like a link. */
export function TextButton(props: Omit<ComponentPropsWithRef<'button'>, 'className' | 'type'>) {
  // Without `type="button"`, a click inside a form would submit it. The props type omits `type`
  // and `className`, so callers cannot override either.
  return <button type="button" className={styles.textButton} {...props} />;
}

export function DifferentNumberButton(props: { disabled?: boolean; onClick(): void }) {
  return <TextButton {...props}>Use a different number</TextButton>;
}

/** A centred row of links that lead out of a form. */
export function FormLinks({ children }: { children: ReactNode }) {
  return <div className={styles.links}>{children}</div>;
}

/**
 * Null and an empty string both render nothing, so callers can pass their error state as it is.
 */
export function FormError({ children }: { children: string | null }) {
  return children ? <Alert severity="error">{children}</Alert> : null;
}

/** Small print. */
export function FormNote({ icon, children }: { icon?: ReactNode; children: ReactNode }) {
  return (
    <p className={styles.note}>
      {icon}
      <span>{children}</span>
    </p>
  );
}

/**
 * Takes the number as one plain string, because it is formatted here. `bdi` isolates its text
 * direction, so the digits and plus sign keep their order within right-to-left text.
 */
export function PhoneNumber({ children }: { children: string }) {
  return <bdi className={styles.phoneNumber}>{formatPhoneNumber(children)}</bdi>;
}

export function FormLink(props: { href: string; children: ReactNode }) {
  return <ExternalLink className={styles.link} {...props} />;
}
