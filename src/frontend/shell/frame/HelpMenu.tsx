/*
 * Offers three diagnostics commands in a small menu. The hook supplies both the commands and a
 * feedback element, which is rendered beside the menu rather than inside it and must stay there
 * for the hook's feedback to appear.
 */
import { Help } from '../../foundation/icons';
import { BasicMenu } from '../../foundation/ui';
import { useDiagnosticsActions } from '../../settings/diagnostics';

const BUTTON_SIZE = { width: 28, height: 28 };

/** Logs and diagnostics, for beta testers. */
export function HelpMenu() {
  const actions = useDiagnosticsActions();
  return (
    <>
      <BasicMenu
        ariaLabel="Help"
        icon={<Help />}
        buttonStyle={BUTTON_SIZE}
        menuItems={[
          { label: 'Reveal logs folder', onClick: () => void actions.handleRevealLogsFolder() },
          { label: 'Copy debug info', onClick: () => void actions.handleCopyDebugInfo() },
          { label: 'Save diagnostics zip', onClick: () => void actions.handleSaveDiagnosticsZip() },
        ]}
      />
      {actions.feedback}
    </>
  );
}
