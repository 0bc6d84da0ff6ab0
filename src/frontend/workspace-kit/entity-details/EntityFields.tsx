/*
 * Draws the parts of the name-and-avatar form: the preview, the name field and the avatar choices.
 * They hold no state of their own; they read `form.values` and report input through `setName`,
 * `setAvatar` and `chooseImage`, so a choice made in one part shows in the others on the next
 * render.
 */
import type { ReactNode } from 'react';
import { Check, ImageIcon } from '../../foundation/icons';
import { FieldInput, SegmentedControl } from '../../foundation/ui';
import { AvatarTile, WORKSPACE_COLORS, WORKSPACE_ICONS } from '../avatar';
import styles from './EntityFields.module.css';
import { ImageDropArea } from './ImageDropArea';
import type { EntityDetailsForm } from './useEntityDetailsForm';

const PREVIEW_PX = 64;
const placeholders = { organization: 'Ex. Acme Corp', subgroup: 'Marketing Team', chat: 'Ex. Project Chat' };
const AVATAR_TYPES = [
  { value: 'initials', label: 'Initials' },
  { value: 'icon', label: 'Icon' },
  { value: 'image', label: 'Upload' },
] as const;

interface FormProps {
  form: EntityDetailsForm;
}

/** Shows the avatar as it is being chosen. */
export function EntityAvatar({ form, pictureAlt }: FormProps & { pictureAlt: string }) {
  const { name, avatar_type: avatarType, avatar_color: avatarColor, avatar_icon: avatarIcon } = form.values;
  // The picture type can be chosen before there is a picture, and a placeholder fills the preview
  // until then.
  if (avatarType === 'image' && !form.values.avatar_image)
    return (
      <span className={styles.placeholder}>
        <ImageIcon size={26} />
      </span>
    );
  // The tile needs the type as well as the URL, because `form.pictureUrl` stays set after the user
  // switches from a picture back to initials or an icon.
  return (
    <AvatarTile
      organization={{ name, avatarType, avatarColor, avatarIcon }}
      size={PREVIEW_PX}
      className={styles.preview}
      pictureUrl={form.pictureUrl}
      pictureAlt={pictureAlt}
    />
  );
}

export function EntityNameField({ form }: FormProps) {
  const { name } = form.values;
  // The counter uses `length`, the same measure as the form's limit, so an emoji such as 😀 takes
  // up 2 of a team's 40.
  return (
    <FieldInput
      label="Name"
      fullWidth
      dir="auto"
      placeholder={placeholders[form.type]}
      maxLength={form.nameMaxLength}
      counter={`${name.length}/${form.nameMaxLength}`}
      error={form.nameError}
      value={name}
      onChange={({ target }) => form.setName(target.value)}
    />
  );
}

interface AvatarChoicesProps extends FormProps {
  /** The headings. */
  labels: Record<'type' | 'color' | 'icon' | 'image', string>;
}

/**
 * Each button changes one field and leaves the rest, so a colour or an icon chosen earlier is
 * still there after the type has been switched back and forth.
 */
export function AvatarChoices({ form, labels }: AvatarChoicesProps) {
  const { avatar_type: avatarType, avatar_color: avatarColor, avatar_icon: avatarIcon } = form.values;
  // A picture needs neither colour nor icon, while initials and icons both use a colour. Colours
  // are compared without regard to case, so a stored "#00bcd4" still marks the "#00BCD4" button as
  // pressed.
  return (
    <>
      <Choices label={labels.type}>
        <SegmentedControl
          options={AVATAR_TYPES.filter(({ value }) => value !== 'image' || form.allowImageUpload)}
          value={avatarType}
          onChange={(type) => form.setAvatar({ avatar_type: type })}
        />
      </Choices>
      {avatarType === 'image' ? (
        <Choices label={labels.image}>
          <ImageDropArea isBusy={form.isPreparing} onFile={form.chooseImage} />
        </Choices>
      ) : (
        <Choices label={labels.color} className={styles.colors}>
          {WORKSPACE_COLORS.map(({ value, label }) => (
            <button
              key={value}
              type="button"
              aria-label={label}
              aria-pressed={value.toLowerCase() === avatarColor.toLowerCase()}
              style={{ background: value }}
              onClick={() => form.setAvatar({ avatar_color: value })}
            >
              <Check size={14} />
            </button>
          ))}
        </Choices>
      )}
      {avatarType === 'icon' && (
        <Choices label={labels.icon} className={styles.icons}>
          {WORKSPACE_ICONS.map(({ id, label, Icon }) => (
            <button
              key={id}
              type="button"
              aria-label={label}
              aria-pressed={id === avatarIcon}
              onClick={() => form.setAvatar({ avatar_icon: id })}
            >
              <Icon size={18} />
            </button>
          ))}
        </Choices>
      )}
    </>
  );
}

/**
 * The fieldset and its legend give the buttons a common name for screen readers.
 */
function Choices({ label, className, children }: { label: string; className?: string; children: ReactNode }) {
  return (
    <fieldset className={styles.choices}>
      <legend>{label}</legend>
      <div className={className}>{children}</div>
    </fieldset>
  );
}
