/*
 * Shows a notice in place of appearance settings and changes nothing in the group.
 */
import { isProductionChannel } from '../../../foundation/config';
import { EditPhoto } from '../../../foundation/icons';
import { EmptyState } from '../../../foundation/ui';
import { SettingsFrame } from '../frame/SettingsFrame';
import type { SettingsViewProps } from '../frame/settingsView';

export function GroupAppearanceView({ onClose }: SettingsViewProps) {
  // A null `saveLabel` hides the second button, which leaves "Back" alone. The other branch keeps
  // the frame's "Cancel" and "Done", and both of them close the dialog.
  return isProductionChannel ? (
    <SettingsFrame title="Appearance" onBack={onClose} cancelLabel="Back" saveLabel={null}>
      <EmptyState compact icon={<EditPhoto />} title="This setting is not available." />
    </SettingsFrame>
  ) : (
    <SettingsFrame title="Appearance" onBack={onClose}>
      <EmptyState compact icon={<EditPhoto />} title="Appearance settings coming soon." />
    </SettingsFrame>
  );
}
