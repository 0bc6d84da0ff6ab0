/*
 * Shows a side note for people without Telegram, with a link to its apps. The caller supplies the
 * explanation as `children`, so the same card can serve different screens.
 */
import type { ReactNode } from 'react';
import { telegramAppsLink } from '../../../foundation/config';
import { NewWindow } from '../../../foundation/icons';
import { Text } from '../../../foundation/ui';
import styles from './panels.module.css';
import { FormLink } from './SignInForm';
import telegramLogoImage from './telegram-logo.svg';

export function GetTelegramCard({ children }: { children: ReactNode }) {
  // The logo's `alt` is empty because the text beside it already names Telegram; screen readers
  // then skip the image.
  return (
    <aside className={styles.getTelegram}>
      <img src={telegramLogoImage} alt="" width={32} height={32} />
      <div>
        <div className={styles.getTelegramHead}>
          <Text variant="details" weight="semibold">
            Don't have Telegram?
          </Text>
          <FormLink href={telegramAppsLink}>
            Get Telegram
            <NewWindow size={13} />
          </FormLink>
        </div>
        <Text as="p" variant="caption" color="secondary">
          {children}
        </Text>
      </div>
    </aside>
  );
}
