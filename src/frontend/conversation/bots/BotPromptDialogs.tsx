/*
 * Draws the notices and questions that a `BotButtons` object keeps in its store. A press changes
 * the store, the matching dialog appears, and the dialog's buttons call back into the same object,
 * which then clears or replaces the prompt. A dialog therefore vanishes because the prompt
 * changed, not because it closed itself. The only state held here is the write access choice of
 * the login dialog.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { Button, Checkbox, ConfirmDialog, Dialog, PasswordPromptDialog } from '../../foundation/ui';
import { LinkConfirmDialog, NoticeSnackbar } from '../../telegram/content';
import type { BotButtons, BotPrompt } from './botButtons';

const SHARE_QUESTIONS = {
  phone: { heading: 'Share your phone number?', message: 'Your phone number will be sent to this bot.' },
  location: { heading: 'Share your location?', message: 'Your current location will be sent to this bot.' },
};

/** What a bot's buttons show: notices, alerts, and questions before opening a link, login or share. */
export function BotPromptDialogs({ buttons }: { buttons: BotButtons }) {
  // Prompt and toast are selected separately, so that a change of another field, such as the
  // pending button, does not render the dialogs again.
  const prompt = useStore(buttons.state, (state) => state.prompt);
  const toast = useStore(buttons.state, (state) => state.callbackToast);
  return (
    <>
      <NoticeSnackbar
        open={toast !== null}
        message={toast}
        severity="info"
        onClose={() => buttons.clearToast()}
      />
      {prompt && <Prompt prompt={prompt} buttons={buttons} />}
    </>
  );
}

function Prompt({ prompt, buttons }: { prompt: BotPrompt; buttons: BotButtons }) {
  const cancel = () => buttons.cancelPrompt();
  // The store holds a single prompt, so at most one of these dialogs is open, and `kind` decides
  // which fields it carries.
  switch (prompt.kind) {
    case 'alert':
      return (
        <Dialog
          isOpen
          size="sm"
          title="Message from the bot"
          description={prompt.text}
          actions={<Button onClick={cancel}>OK</Button>}
          onClose={cancel}
        />
      );
    case 'link':
      return (
        <LinkConfirmDialog url={prompt.url} onOpen={() => buttons.confirmExternalUrl()} onCancel={cancel} />
      );
    case 'login':
      return (
        <LoginDialog
          {...prompt}
          onConfirm={(allow) => void buttons.confirmLoginUrl(allow)}
          onClose={cancel}
        />
      );
    case 'password':
      return (
        <PasswordPromptDialog
          open
          title="Confirm with password"
          description="This action requires your Telegram 2-step verification password."
          placeholder="Telegram password"
          onSubmit={(password) => void buttons.submitCallbackPassword(password)}
          onClose={cancel}
        />
      );
    // This dialog stays open while the content is fetched. Cancelling still works then: it removes
    // the prompt, and `confirmShareRequest` checks for that before it sends.
    case 'share':
      return (
        <ConfirmDialog
          isOpen
          {...SHARE_QUESTIONS[prompt.what]}
          confirmLabel={prompt.isSharing ? 'Sharing…' : 'Share'}
          isConfirming={prompt.isSharing}
          onConfirm={() => void buttons.confirmShareRequest()}
          onClose={cancel}
        />
      );
  }
}

interface LoginDialogProps {
  domain: string;
  requestWriteAccess: boolean;
  onConfirm(allowWriteAccess: boolean): void;
  onClose(): void;
}

function LoginDialog({ domain, requestWriteAccess, onConfirm, onClose }: LoginDialogProps) {
  // Starts unticked, so access is granted only by the user's own click. If the bot did not request
  // it, the checkbox is missing and false is passed on.
  const [allowWriteAccess, setAllowWriteAccess] = useState(false);
  return (
    <Dialog
      isOpen
      size="sm"
      title={`Log in to ${domain}?`}
      description={`This will open ${domain} and may share your Telegram account info.`}
      submitLabel="Log in"
      onSubmit={() => onConfirm(allowWriteAccess)}
      onClose={onClose}
    >
      {requestWriteAccess && (
        <Checkbox
          label="Allow the bot to message me"
          checked={allowWriteAccess}
          onChange={setAllowWriteAccess}
        />
      )}
    </Dialog>
  );
}
