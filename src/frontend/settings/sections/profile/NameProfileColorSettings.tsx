/*
 * Shows the user's name in its accent color as a settings row, with a dialog for picking another
 * color. A click on a swatch goes through `save` to `saveNameColor`, which puts the new id into
 * the user store before Telegram answers and puts the old one back on a refusal. No chosen color
 * is held here: the row, the preview and the pressed swatch are all derived from
 * `user.accent_color_id`, so they agree with each other at any moment.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { fullName } from '../../../foundation/format';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { useAccentColorsStore } from '../../../foundation/stores';
import { classNames, Dialog, SettingsRow, SpokenText } from '../../../foundation/ui';
import { accentBackground, accentColorOf, accentColorsOf } from '../../../telegram/preferences';
import { SAVE_FAILED } from '../common/reading';
import common from '../common/sections.module.css';
import styles from './profile.module.css';
import { saveNameColor } from './requests';

/**
 * Offered while the store lists no available ids, so that the dialog still has swatches to show.
 */
const BUILT_IN_COLOR_IDS = [0, 1, 2, 3, 4, 5, 6];

export function NameProfileColorSettings({ user }: { user: Td.user }) {
  const { nameColors, availableNameColorIds } = useAccentColorsStore();
  const [isOpen, setIsOpen] = useState(false);
  // `user` is the object from the render before the click. `saveNameColor` relies on that, as it
  // takes the color to go back to from this object.
  const save = useAsyncAction(
    (id: number) => logged('NameProfileColorSettings: setAccentColor failed', () => saveNameColor(user, id)),
    { scope: isOpen, failed: 'Name Color', describeError: SAVE_FAILED },
  );
  const fillOf = (id: number) => ({ background: accentBackground(accentColorsOf(nameColors, id)) });
  // Used both in the row and as the preview in the dialog. `bdi` keeps a right-to-left name from
  // reordering the text around it.
  const name = (
    <bdi style={{ color: accentColorOf(nameColors, user.accent_color_id) }}>{fullName(user) || 'You'}</bdi>
  );
  return (
    <>
      <SettingsRow label="Your name color" value={name} onClick={() => setIsOpen(true)}>
        <span className={common.dot} style={fillOf(user.accent_color_id)} />
      </SettingsRow>
      <Dialog
        isOpen={isOpen}
        title="Name Color"
        description={<SpokenText>Choose your name color</SpokenText>}
        error={save.error}
        onClose={() => setIsOpen(false)}
      >
        <div className={styles.name}>{name}</div>
        <div className={classNames(common.line, common.wrapping)}>
          {(availableNameColorIds.length > 0 ? availableNameColorIds : BUILT_IN_COLOR_IDS).map((id) => (
            <button
              key={id}
              type="button"
              className={styles.swatch}
              style={fillOf(id)}
              aria-label={`Name color ${id}`}
              aria-pressed={id === user.accent_color_id}
              disabled={!user.is_premium}
              onClick={() => id !== user.accent_color_id && save.run(id)}
            />
          ))}
        </div>
        <p className={common.note}>
          This color will be used for your name, the links you send, and replies to your messages.
          {!user.is_premium && ' Another color requires Telegram Premium.'}
        </p>
      </Dialog>
    </>
  );
}
