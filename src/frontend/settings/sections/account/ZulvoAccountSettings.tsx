import { useUserStore } from '../../../foundation/stores';
import { Separator } from '../../../foundation/ui';
import { DeleteAccountSection } from './DeleteAccountSection';
import { RecoveryEmailSection } from './RecoveryEmailSection';

export function ZulvoAccountSettings() {
  const userId = useUserStore((state) => state.user?.id);
  return (
    <>
      <RecoveryEmailSection />
      <Separator />
      <DeleteAccountSection key={userId} />
    </>
  );
}
