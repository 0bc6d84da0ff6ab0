import type { ReactNode } from 'react';
import { Check, ImageIcon } from '../../foundation/icons';
import { FieldInput, SegmentedControl } from '../../foundation/ui';
import { AvatarTile, WORKSPACE_COLORS, WORKSPACE_ICONS } from '../avatar';
import styles from './EntityFields.module.css';
import { ImageDropArea } from './ImageDropArea';
import type { EntityDetailsForm } from './useEntityDetailsForm';

interface EntityFieldsProps {
  form: EntityDetailsForm;
  /** The headings of the avatar options, and the alternative text of the picture. */
  labels: Record<'type' | 'color' | 'icon' | 'image' | 'picture', string>;
}

const PREVIEW_PX = 64;
const placeholders = { organization: 'Ex. Acme Corp', subgroup: 'Marketing Team', chat: 'Ex. Project Chat' };
const AVATAR_TYPES = [
  { value: 'initials', label: 'Initials' },
  { value: 'icon', label: 'Icon' },
  { value: 'image', label: 'Upload' },
] as const;

/** The fields of `useEntityDetailsForm`. A chat has only the name. */
export function EntityFields({ form, labels }: EntityFieldsProps) {
  const { name, avatar_type: avatarType, avatar_color: avatarColor, avatar_icon: avatarIcon } = form.values;
  const nameField = (
    <FieldInput
      label="Name"
      fullWidth
      dir="auto"
      containerClassName={styles.name}
      placeholder={placeholders[form.type]}
      maxLength={form.nameMaxLength}
      counter={`${name.length}/${form.nameMaxLength}`}
      error={form.nameError}
      value={name}
      onChange={({ target }) => form.setName(target.value)}
    />
  );
  if (form.type === 'chat') return nameField;

  return (
    <>
      <div className={styles.identity}>
        {avatarType === 'image' && !form.values.avatar_image ? (
          <span className={styles.placeholder}>
            <ImageIcon size={26} />
          </span>
        ) : (
          <AvatarTile
            organization={{ name, avatarType, avatarColor, avatarIcon }}
            size={PREVIEW_PX}
            pictureUrl={form.pictureUrl}
            pictureAlt={labels.picture}
          />
        )}
        {nameField}
      </div>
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

function Choices({ label, className, children }: { label: string; className?: string; children: ReactNode }) {
  return (
    <fieldset className={styles.choices}>
      <legend>{label}</legend>
      <div className={className}>{children}</div>
    </fieldset>
  );
}
