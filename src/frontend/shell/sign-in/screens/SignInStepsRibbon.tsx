/*
 * Renders the fixed list of sign-in steps beside the form, with a welcome text and the support
 * address. The position in ONBOARDING_STEPS decides how an entry looks: the active id becomes an
 * index, entries before it are done, the one at it is current and later ones are open.
 */
import { supportEmail } from '../../../foundation/config';
import { Check } from '../../../foundation/icons';
import { Text } from '../../../foundation/ui';
import { FormLink } from './SignInForm';
import styles from './SignInPage.module.css';

/**
 * The order is the order of progress. The const assertion keeps the ids as literals; without it
 * OnboardingStepId would widen to string and a mistyped id would compile.
 */
const ONBOARDING_STEPS = [
  { id: 'phone', title: 'Phone number', description: 'The number you use for Telegram' },
  { id: 'verify', title: 'Verify Telegram', description: 'Confirm it’s you in Telegram' },
  { id: 'password', title: 'Zulvo account', description: 'Create or enter your Zulvo password' },
] as const;

export type OnboardingStepId = (typeof ONBOARDING_STEPS)[number]['id'];

/** The column beside the forms that shows the progress. */
export function SignInStepsRibbon({ activeStepId }: { activeStepId: OnboardingStepId }) {
  // For 'verify' this is 1: the first entry gets a check mark, the second shows 2 as the current
  // step and the third shows 3.
  const activeIndex = ONBOARDING_STEPS.findIndex(({ id }) => id === activeStepId);
  return (
    <aside className={styles.ribbon} aria-label="Sign-in steps">
      <div>
        <h2 className={styles.welcome}>Welcome to Zulvo</h2>
        <Text variant="body-small" color="secondary">
          Sign in with your Telegram account.
        </Text>
      </div>
      <ol className={styles.steps}>
        {ONBOARDING_STEPS.map(({ id, title, description }, index) => (
          <li
            key={id}
            className={styles.step}
            data-done={index < activeIndex}
            aria-current={index === activeIndex ? 'step' : undefined}
          >
            <span className={styles.marker}>
              {index < activeIndex ? <Check size={14} strokeWidth={2.5} /> : index + 1}
            </span>
            <div>
              <p className={styles.stepTitle}>{title}</p>
              <Text as="p" variant="details" color="tertiary">
                {description}
              </Text>
            </div>
          </li>
        ))}
      </ol>
      <Text as="p" variant="details" color="tertiary">
        Trouble signing in?
        <br />
        <FormLink href={`mailto:${supportEmail}`}>{supportEmail}</FormLink>
      </Text>
    </aside>
  );
}
