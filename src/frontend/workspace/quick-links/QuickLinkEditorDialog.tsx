/*
 * Edits one quick link, or creates one when `link` is null. The shown values are the link's own
 * with the user's edits laid over them, so they are worked out on each render rather than copied
 * into state. Saving validates and normalises them, then hands them to the parent; clearing goes
 * through the same action, and success in either closes the dialog. An icon comes from the emoji
 * picker or an uploaded PNG, and otherwise follows the URL.
 */
import { type ChangeEvent, useRef, useState } from 'react';
import { errorMessage } from '../../../shared/error-text';
import { QUICK_LINKS_FULL_TEXT } from '../../../shared/workspace-commands';
import { useAsyncAction } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import {
  normalizeQuickLinkUrl,
  QUICK_LINK_DESCRIPTION_MAX,
  QUICK_LINK_TEXT_MAX,
} from '../../foundation/stores';
import { Alert, Button, Dialog, FieldInput, lazyScreen, Popover } from '../../foundation/ui';
import { downscalePngIcon } from './downscalePngIcon';
import { QuickLinkIcon } from './QuickLinkIcon';
import styles from './quick-links.module.css';
import { faviconIconForUrl, type LinkIcon, type QuickLink, type QuickLinkValues } from './quickLinks';

const EXAMPLE_URL = 'https://example.com';
/**
 * Keeps the icon preview from asking for a site logo at each keystroke in the link field.
 */
const ICON_DELAY_MS = 300;

/**
 * The picker and its emoji data are imported only when it is first needed.
 */
const EmojiPicker = lazyScreen(async () => (await import('./QuickLinkEmojiPicker')).QuickLinkEmojiPicker);

interface QuickLinkEditorDialogProps {
  /** Null for a new link. */
  link: QuickLink | null;
  /**
   * Should reject on failure: the dialog closes when the promise resolves and stays open with its
   * edits when it rejects.
   */
  onSave(values: QuickLinkValues): Promise<void>;
  onClear(): Promise<void>;
  onClose(): void;
}

export function QuickLinkEditorDialog({ link, onSave, onClear, onClose }: QuickLinkEditorDialogProps) {
  // Fields that the user has not changed follow the link, so that saving does not undo a colleague's change.
  const [edits, setEdits] = useState<Partial<QuickLinkValues>>({});
  // `edits` is spread last, so a key present there wins. A null icon in `edits` is a choice of the
  // site logo and overrides a stored emoji, while a missing key falls back to the link. A stored
  // favicon counts as null, so that it is derived again if the URL changes.
  const { icon, ...fields } = {
    displayText: link?.displayText ?? '',
    url: link?.url ?? '',
    description: link?.description ?? '',
    icon: link?.icon?.type === 'favicon' ? null : (link?.icon ?? null),
    ...edits,
  };
  const [errors, setErrors] = useState<Partial<typeof fields>>({});
  const [isPicking, setPicking] = useState(false);
  const fileInput = useRef<HTMLInputElement>(null);
  // The normalised form feeds both the icon preview and the save; it is falsy while the text is
  // not a usable address.
  const url = normalizeQuickLinkUrl(fields.url);

  const chooseIcon = (chosen: LinkIcon | null) => {
    // An upload finishes some time after it starts, so this builds on the latest edits and keeps
    // anything typed meanwhile.
    setEdits((last) => ({ ...last, icon: chosen }));
    setPicking(false);
  };
  const upload = useAsyncAction(downscalePngIcon, {
    failed: null,
    onSuccess: (value) => chooseIcon({ type: 'image', value }),
  });
  // Takes the operation as an argument so that saving and clearing share one busy state, error and
  // success message.
  const saving = useAsyncAction((send: () => Promise<void>) => send(), {
    done: 'Quick links saved',
    onSuccess: onClose,
    // Only the message about the limit on links is passed on as it is, since the user can act on
    // it. Other errors are logged and shown as a general text.
    describeError(error) {
      logFailure('QuickLinkEditorDialog: save failed', error);
      return errorMessage(error) === QUICK_LINKS_FULL_TEXT
        ? QUICK_LINKS_FULL_TEXT
        : 'Failed to save quick link. Please try again.';
    },
  });

  const save = () => {
    // Removes the last failure first, or it would stay beside a new field error when validation
    // stops the save.
    saving.setError(null);
    // Trimming comes before cutting, so leading spaces do not use up the permitted length.
    const displayText = fields.displayText.trim().slice(0, QUICK_LINK_TEXT_MAX);
    const description = fields.description.trim().slice(0, QUICK_LINK_DESCRIPTION_MAX);
    // Reports one problem at a time, the link before the text, and replaces the whole error object
    // so that older errors go. Without a custom icon the favicon is taken from the normalised URL,
    // which is also what gets saved in place of the typed text.
    if (!fields.url.trim()) setErrors({ url: 'Link is required' });
    else if (!url) setErrors({ url: `Enter a valid link, e.g. ${EXAMPLE_URL}` });
    else if (!displayText) setErrors({ displayText: 'Display name is required' });
    else saving.run(() => onSave({ displayText, url, description, icon: icon ?? faviconIconForUrl(url) }));
  };

  // Produces the shared props of a text field. Without a `maxLength`, as for the link, the counter
  // is undefined too.
  const bind = (name: keyof typeof fields, maxLength?: number) => ({
    fullWidth: true,
    maxLength,
    value: fields[name],
    error: errors[name],
    counter: maxLength && `${fields[name].length}/${maxLength}`,
    onChange({ target }: ChangeEvent<HTMLInputElement>) {
      // From the first change on, the field counts as edited and stops following the link, even if
      // the old text is typed back.
      setEdits({ ...edits, [name]: target.value });
      setErrors({ ...errors, [name]: undefined });
    },
  });

  return (
    <Dialog
      isOpen
      disableOutsideClose
      holdWhileBusy
      title={link ? 'Edit quick link' : 'Add quick link'}
      description="Quick links appear at the top of the Overview tab for fast access."
      error={saving.error}
      busy={saving.busy}
      busyLabel="Saving…"
      actions={
        link && (
          <Button variant="tertiary" disabled={saving.busy} onClick={() => saving.run(onClear)}>
            Clear link
          </Button>
        )
      }
      onSubmit={save}
      onClose={onClose}
    >
      <FieldInput
        required
        label="Display text"
        placeholder="e.g. Team handbook"
        {...bind('displayText', QUICK_LINK_TEXT_MAX)}
      />
      <FieldInput label="Link" placeholder={EXAMPLE_URL} {...bind('url')} />
      <FieldInput
        label="Description"
        placeholder="Optional short description"
        {...bind('description', QUICK_LINK_DESCRIPTION_MAX)}
      />
      <fieldset className={styles.iconField}>
        <legend>Icon</legend>
        <span className={styles.icon}>
          <QuickLinkIcon icon={icon} url={url} size={24} debounceMs={ICON_DELAY_MS} />
        </span>
        <Popover
          label="Emoji"
          className={styles.picker}
          side="right"
          open={isPicking}
          onOpenChange={setPicking}
          trigger={
            <Button size="sm" variant="secondary">
              Choose emoji
            </Button>
          }
        >
          <EmojiPicker onEmojiSelect={(value) => chooseIcon({ type: 'emoji', value })} />
        </Popover>
        <Button size="sm" variant="secondary" onClick={() => fileInput.current?.click()}>
          Upload .png
        </Button>
        {icon && (
          <Button size="sm" variant="tertiary" onClick={() => chooseIcon(null)}>
            Use site logo
          </Button>
        )}
        <input
          ref={fileInput}
          hidden
          type="file"
          accept="image/png"
          aria-label="Upload icon image"
          onChange={({ target }) => {
            // The list is empty when the user cancels the file dialog.
            if (target.files?.[0]) upload.run(target.files[0]);
            // Without the reset, choosing the same file again would raise no change event, for
            // instance after a failed upload.
            target.value = '';
          }}
        />
      </fieldset>
      {upload.error && <Alert severity="error">{upload.error}</Alert>}
      <p className={styles.note}>
        Without a custom icon, the site's logo is detected from the link automatically.
      </p>
    </Dialog>
  );
}
