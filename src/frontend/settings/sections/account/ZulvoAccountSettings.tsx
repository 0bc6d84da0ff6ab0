/*
 * Puts the recovery email above account deletion; the user id as key remounts the deletion section
 * for another user, so no open dialog or typed password carries over.
 */
import { useUserStore } from '../../../foundation/stores';
import { DeleteAccountSection } from './DeleteAccountSection';
import { RecoveryEmailSection } from './RecoveryEmailSection';

export function ZulvoAccountSettings() {
  const userId = useUserStore((state) => state.user?.id);
  return (
    <>
      <RecoveryEmailSection />
      <DeleteAccountSection key={userId} />
    </>
  );
}
