import { RecoveryEmailSection } from './RecoveryEmailSection';

export function ZulvoAccountSettings() {
  return <RecoveryEmailSection />;
}
