/*
 * Runs three support actions through the `window.zulvo` bridge and reports how each one ended. A
 * result or a rejection becomes one outcome in state, drawn as a snackbar; a later outcome
 * replaces the earlier one, and closing the snackbar clears it. Failures are also logged, in words
 * separate from those the user reads.
 */
import { useState } from 'react';
import { isProductionChannel } from '../../foundation/config';
import { logFailure } from '../../foundation/observability';
import { type Severity, Snackbar } from '../../foundation/ui';

const FEEDBACK_MS = 3000;

/**
 * Chosen once, when the module loads.
 */
const TEXTS = isProductionChannel
  ? {
      copied: 'Support information copied.',
      notCopied: 'Could not copy support information.',
      saved: 'Diagnostics exported.',
      notSaved: 'Could not export diagnostics.',
    }
  : {
      copied: 'Debug info copied.',
      notCopied: 'Could not copy debug info.',
      saved: 'Diagnostics zip saved.',
      notSaved: 'Could not save diagnostics zip.',
    };

/** The actions never throw: the results are shown in `feedback`, which the caller must render. */
export function useDiagnosticsActions() {
  const [outcome, setOutcome] = useState<{ message: string; severity: Severity } | null>(null);
  const show = (message: string, severity: Severity = 'success') => setOutcome({ message, severity });
  // Builds a rejection handler. Because it handles the error and returns normally, the action's
  // promise still resolves.
  const failure = (logText: string, message: string) => (error: unknown) => {
    logFailure(logText, error);
    show(message, 'error');
  };

  return {
    handleRevealLogsFolder: () =>
      window.zulvo.observability
        .revealLogsFolder()
        .then(
          () => show('Logs folder opened.'),
          failure('Failed to reveal logs folder:', 'Could not open logs folder.'),
        ),
    handleCopyDebugInfo: () =>
      window.zulvo.observability
        .copyDebugInfo()
        .then(() => show(TEXTS.copied), failure('Failed to copy debug info:', TEXTS.notCopied)),
    // An empty path means that the user cancelled, which is reported as information; only a
    // rejection counts as a failure.
    handleSaveDiagnosticsZip: () =>
      window.zulvo.observability
        .saveDiagnosticsZip()
        .then(
          (path) => (path ? show(TEXTS.saved) : show('Diagnostics export cancelled.', 'info')),
          failure('Failed to save diagnostics zip:', TEXTS.notSaved),
        ),
    feedback: outcome && (
      <Snackbar isOpen severity={outcome.severity} duration={FEEDBACK_MS} onClose={() => setOutcome(null)}>
        {outcome.message}
      </Snackbar>
    ),
  };
}
