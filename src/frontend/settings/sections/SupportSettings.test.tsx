/*
 * Runs two exports in one mounted section, first cancelled and then failed, and checks the message
 * after each.
 */
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it } from 'vitest';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { SupportSettings } from './SupportSettings';

const bridge = scriptBridge();

it('calls neither a cancelled nor a failed export saved', async () => {
  const exportDiagnostics = () => userEvent.click(screen.getByRole('button', { name: 'Export diagnostics' }));
  renderInPage(<SupportSettings />);
  // Null is the answer that counts as a cancelled save.
  bridge.answer('observability:saveDiagnosticsZip', null);
  await exportDiagnostics();
  await screen.findByText('Diagnostics export cancelled.');
  bridge.fail('observability:saveDiagnosticsZip', 'The disk is full');
  await exportDiagnostics();
  await screen.findByText('Could not save diagnostics zip.');
  // The second outcome must replace the first message, not appear beside it.
  expect(screen.queryByText('Diagnostics export cancelled.')).toBeNull();
});
