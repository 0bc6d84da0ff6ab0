import { isProductionChannel } from '../../../foundation/config';
import { Notice, SettingsFrame } from '../frame/SettingsFrame';
import type { SettingsViewProps } from '../frame/settingsView';

export function GroupAppearanceView({ onClose }: SettingsViewProps) {
  return isProductionChannel ? (
    <SettingsFrame title="Appearance" onBack={onClose} cancelLabel="Back" saveLabel={null}>
      <Notice>This setting is not available.</Notice>
    </SettingsFrame>
  ) : (
    <SettingsFrame title="Appearance" onBack={onClose}>
      <Notice>Appearance settings coming soon.</Notice>
    </SettingsFrame>
  );
}
