/*
 * Builds the options of the message boxes about updates and shows none itself; callers pass the
 * result to the shell's dialogs. Apart from the offer of an available update, the boxes go through
 * one helper that gives them a single OK button, so their result carries no decision.
 */
import type { MessageBoxOptions } from '../../platform/shell';

/**
 * Leaves out the buttons, so a notice cannot bring its own.
 */
type Box = Omit<MessageBoxOptions, 'buttons'>;

const notice = (box: Box): MessageBoxOptions => ({ ...box, buttons: ['OK'] });

/** The index of "Install now" in the offer. */
export const INSTALL_NOW = 0;

/** The message boxes about updates. A general text replaces missing or empty notes. */
export const updateBoxes = {
  versionBlocked: (notes?: string | null) =>
    notice({
      type: 'error',
      title: 'Version Blocked',
      message: 'This ZULVO version has been blocked.',
      detail: notes || 'You must install a newer version to continue.',
    }),
  noInstaller: () =>
    notice({
      type: 'error',
      title: 'Update Required',
      message: 'This ZULVO version is not allowed.',
      detail: 'No installer artifact was available. Please contact support.',
    }),
  // The minimum version is shown just when there are no notes: with '2.1.0' and empty notes the
  // detail reads "Minimum supported version is 2.1.0."
  updateRequired: (minSupportedVersion: string, notes?: string | null) =>
    notice({
      type: 'warning',
      title: 'Update Required',
      message: 'A required ZULVO update is available.',
      detail: notes || `Minimum supported version is ${minSupportedVersion}.`,
    }),
  // The order of the buttons is part of the contract: INSTALL_NOW is 0 and must stay the index of
  // the first one, and cancelId 1 makes dismissing the box count as "Later".
  updateAvailable: (version: string, notes?: string | null): MessageBoxOptions => ({
    type: 'info',
    title: 'Update Available',
    message: `ZULVO ${version} is available.`,
    detail: notes || 'ZULVO will download the update, then quit and restart to apply it.',
    buttons: ['Install now', 'Later'],
    defaultId: INSTALL_NOW,
    cancelId: 1,
  }),
  updateFailed: (failure: string) =>
    notice({
      type: 'error',
      title: 'Update Failed',
      message: 'Unable to install required ZULVO update.',
      detail: failure,
    }),
  updateWaiting: () =>
    notice({
      type: 'error',
      title: 'Update Waiting',
      message: 'ZULVO could not safely finish closing for the update.',
      detail: 'The update remains downloaded and will be retried the next time you quit ZULVO.',
    }),
};
