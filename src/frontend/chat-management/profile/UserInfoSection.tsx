/*
 * Shows up to three optional details of a user as icon rows in one card, leaving out the row of a
 * missing value. A bio above the length limit can be folded, and the phone number is formatted for
 * display.
 */
import type * as Td from 'tdlib-types';
import { Info, Phone, Send } from '../../foundation/icons';
import { SettingsCard } from '../../foundation/ui';
import { FormattedText } from '../../telegram/content';
import { formatPhoneInternational } from '../../telegram/phone';
import { CollapsibleText, PanelInfoRow } from '../panel';

/** Longer bios start collapsed. */
const BIO_COLLAPSE_CHARS = 140;

interface UserInfoSectionProps {
  bio?: Td.formattedText | null;
  /** Without "@". */
  username?: string | null;
  /** With or without "+". */
  phoneNumber?: string | null;
}

/** Bio, username and phone number; renders nothing for a user who has none of them. */
export function UserInfoSection({ bio, username, phoneNumber }: UserInfoSectionProps) {
  // Tests the bio's text and not the object, because a formattedText with an empty text is still
  // truthy. Without this return, such a user would get an empty card.
  if (!bio?.text && !username && !phoneNumber) return null;
  return (
    <SettingsCard>
      {bio?.text && (
        <PanelInfoRow icon={<Info size={18} />}>
          <CollapsibleText isLong={bio.text.length > BIO_COLLAPSE_CHARS}>
            <FormattedText text={bio} />
          </CollapsibleText>
        </PanelInfoRow>
      )}
      {username && <PanelInfoRow icon={<Send size={18} />}>@{username}</PanelInfoRow>}
      {phoneNumber && (
        <PanelInfoRow icon={<Phone size={18} />}>{formatPhoneInternational(phoneNumber)}</PanelInfoRow>
      )}
    </SettingsCard>
  );
}
