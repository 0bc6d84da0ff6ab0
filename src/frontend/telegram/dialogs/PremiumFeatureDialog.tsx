/*
 * Shows a dialog for whichever feature is set in the prompt store, and nothing while none is set.
 * The feature picks an entry of PREMIUM_PROMPTS, and the store's hide serves both the close
 * control and the button. Limit prompts also compare the free and Premium values.
 */
import { ArrowRight } from '../../foundation/icons';
import { Button, Dialog, Text } from '../../foundation/ui';
import { PREMIUM_PROMPTS, useIsTelegramPremium, usePremiumPromptStore } from '../preferences';
import styles from './PremiumFeatureDialog.module.css';

/** Explains the Telegram limit or Premium feature set in `usePremiumPromptStore`. It offers no purchase. */
export function PremiumFeatureDialog() {
  const { activeFeature, hide } = usePremiumPromptStore();
  const isPremium = useIsTelegramPremium();
  // Object.hasOwn turns away inherited names such as "toString", which a plain lookup would find
  // on an object's prototype.
  if (!activeFeature || !Object.hasOwn(PREMIUM_PROMPTS, activeFeature)) return null;

  const prompt = PREMIUM_PROMPTS[activeFeature];
  // A limit shown to a Premium user is already the higher one, so the texts change and the
  // comparison is left out.
  const isMaxed = prompt.kind === 'limit' && isPremium;
  return (
    <Dialog
      isOpen
      size="sm"
      title={isMaxed ? prompt.maxedTitle : prompt.title}
      description={isMaxed ? prompt.maxedDescription : prompt.description}
      onClose={hide}
      actions={
        <Button type="button" onClick={hide}>
          Got it
        </Button>
      }
    >
      {prompt.kind === 'limit' && !isMaxed && (
        <div className={styles.comparison}>
          <Limit label="Free" value={prompt.free} />
          <ArrowRight color="var(--color-text-tertiary)" />
          <Limit label="Premium" value={prompt.premium} />
        </div>
      )}
    </Dialog>
  );
}

function Limit({ label, value }: { label: string; value: number }) {
  return (
    <div className={styles.limit}>
      <Text variant="details" color="tertiary">
        {label}
      </Text>
      <Text as="span" variant="h2" weight="semibold">
        {value}
      </Text>
    </div>
  );
}
