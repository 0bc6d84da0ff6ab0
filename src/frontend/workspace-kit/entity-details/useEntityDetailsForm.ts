/*
 * Holds the state behind the name-and-avatar form and derives from it what the fields show and
 * what is saved. Edits go into `fields` and an encoded picture into `prepared`; `values` combines
 * the two with the initial data. On saving, the caller receives the full values, as needed for
 * creating, along with only the changed fields, as needed for editing. Errors come from two
 * sources, the form itself and the caller, and the form's own takes precedence.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { errorMessageOr } from '../../../shared/error-text';
import { useLatest, useScopeGuard } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { workspacePictureUrl } from '../avatar';
import { type AvatarType, DEFAULT_SUBGROUP_AVATAR, type NamedAvatarDetails } from '../client';
import { cutName, type EntityKind, nameRules, validateWorkspaceName } from './entityName';
import { type PreparedAvatar, prepareAvatarImage } from './prepareAvatarImage';

export type EntityType = 'organization' | 'subgroup' | 'chat';

export interface EntityDetailsValues extends Required<NamedAvatarDetails> {
  /** The entity had a picture when the form opened. */
  avatar_had_image: boolean;
}

/** The fields that the user has changed. The others may have changed elsewhere, and must not be sent. */
export type EntityDetailsChanges = Partial<EntityDetailsValues>;

const comparedFields = ['name', 'avatar_type', 'avatar_color', 'avatar_icon'] as const;

export interface EntityDetailsOptions {
  /** Receives the name as typed. */
  onSubmit(values: EntityDetailsValues, changes: EntityDetailsChanges): void;
  onChange?(values: EntityDetailsValues): void;
  /** Read once, when the form opens. */
  initialData?: Partial<
    Record<'name' | 'avatar_type' | 'avatar_color' | 'avatar_icon' | 'avatar_image', string | null>
  >;
  isLoading?: boolean;
  /** Shown unless the form has an error of its own. */
  error?: string | null;
  type?: EntityType;
  allowImageUpload?: boolean;
  nameMaxLength?: number;
  /** Whose name rule applies; by default that of the type. Chats have none. */
  nameEntityKind?: EntityKind;
}

export type EntityDetailsForm = ReturnType<typeof useEntityDetailsForm>;

/**
 * A chat has no entry, so no name rule runs for it and its default length limit is that of a
 * workspace, 80.
 */
const kindOfType: Partial<Record<EntityType, EntityKind>> = { organization: 'workspace', subgroup: 'team' };

/** The state of a name-and-avatar form. */
export function useEntityDetailsForm({
  onSubmit,
  onChange,
  initialData,
  isLoading = false,
  error: outerError = null,
  type = 'organization',
  allowImageUpload = true,
  nameEntityKind: kind = kindOfType[type],
  nameMaxLength = nameRules[kind ?? 'workspace'].maxLength,
}: EntityDetailsOptions) {
  const [initial] = useState(initialData ?? {});
  const startsWithImage = allowImageUpload && initial.avatar_type === 'image';
  const plainType: AvatarType = initial.avatar_type === 'icon' ? 'icon' : 'initials';
  // These values, with the fallbacks already applied, are also the baseline for `changesOf`.
  // Comparing with the raw initial data would report a fallback, such as "image" shown as
  // initials, as a change by the user.
  const [startFields] = useState({
    name: initial.name ?? '',
    avatar_type: (startsWithImage ? 'image' : plainType) as AvatarType,
    avatar_color: initial.avatar_color || DEFAULT_SUBGROUP_AVATAR.avatar_color,
    avatar_icon: initial.avatar_icon || DEFAULT_SUBGROUP_AVATAR.avatar_icon,
  });
  const [fields, setFields] = useState(startFields);
  const [prepared, setPrepared] = useState<PreparedAvatar | null>(null);
  const [isPreparing, setIsPreparing] = useState(false);
  const [ownError, setOwnError] = useState<string | null>(null);
  // The caller's error is about the submitted values, so it is hidden once the user types.
  const [isErrorStale, setErrorStale] = useState(false);
  // State changes only show after a render, so a second file arriving before that would still see
  // `isPreparing` as false. The ref blocks it at once.
  const preparing = useRef(false);
  const guard = useScopeGuard();
  const change = (changed: Partial<typeof fields>) => {
    setFields((held) => ({ ...held, ...changed }));
    setErrorStale(true);
  };

  // Switching from a picture to initials clears the image and the upload here but keeps
  // `prepared`, so switching back brings the same picture up again. The preview URL is split off
  // because it is of use only in this page.
  const values = useMemo((): EntityDetailsValues => {
    const isImage = fields.avatar_type === 'image';
    const { previewUrl, ...upload } = prepared ?? {};
    return {
      ...fields,
      avatar_image: (isImage && (previewUrl ?? initial.avatar_image)) || null,
      avatar_had_image: startsWithImage && Boolean(initial.avatar_image),
      avatar_upload: isImage && prepared ? (upload as Omit<PreparedAvatar, 'previewUrl'>) : null,
    };
  }, [fields, prepared, initial, startsWithImage]);

  const latestOnChange = useLatest(onChange);
  // This also runs after the first render, so the caller receives the starting values too. Going
  // through the ref means that a new `onChange` function alone does not cause a report.
  useEffect(() => void latestOnChange.current?.(values), [values, latestOnChange]);
  // The form owns the preview URL and revokes it when another picture replaces it or the form
  // unmounts.
  useEffect(() => (prepared ? () => URL.revokeObjectURL(prepared.previewUrl) : undefined), [prepared]);

  // A field set back to its starting value is no change. A new picture is sent even if the type
  // was "image" all along, and `avatar_had_image` goes along only when the type changes.
  function changesOf({ avatar_upload, avatar_had_image }: EntityDetailsValues): EntityDetailsChanges {
    const changed = comparedFields.filter((key) => fields[key] !== startFields[key]);
    return {
      ...Object.fromEntries(changed.map((key) => [key, fields[key]])),
      ...(changed.includes('avatar_type') && { avatar_had_image }),
      ...(avatar_upload && { avatar_upload }),
    };
  }

  async function chooseImage(file: File): Promise<void> {
    if (preparing.current || !allowImageUpload) return;
    const isOpen = guard.begin();
    preparing.current = true;
    setIsPreparing(true);
    setOwnError(null);
    try {
      const image = await prepareAvatarImage(file);
      // The form has gone, so the URL never gets into state and the effect above would not revoke
      // it.
      if (!isOpen()) return URL.revokeObjectURL(image.previewUrl);
      setPrepared(image);
      change({ avatar_type: 'image' });
    } catch (error) {
      logFailure('Error preparing avatar image:', error);
      setOwnError(errorMessageOr(error, 'Failed to prepare image. Please try another file.'));
    } finally {
      preparing.current = false;
      setIsPreparing(false);
    }
  }

  const { name, avatar_type, avatar_image } = values;
  const ruleError = kind ? validateWorkspaceName(name, kind) : null;
  // Chats have no name rule, so the blank check must stand here too. The length check matters for
  // an initial name over the limit, which is not cut until the user edits it.
  const isComplete =
    name.trim() !== '' && name.length <= nameMaxLength && (avatar_type !== 'image' || avatar_image !== null);

  return {
    values,
    type,
    allowImageUpload,
    nameMaxLength,
    isPreparing,
    /** The URL of the picture to show, if there is one that is safe to load. */
    pictureUrl: prepared?.previewUrl ?? workspacePictureUrl(initial.avatar_image),
    error: ownError ?? (isErrorStale ? null : outerError),
    /** Shown while typing, but not for an empty field. */
    nameError: name === '' ? null : ruleError,
    canSave: isComplete && !isPreparing && !isLoading,
    setName(typed: string) {
      setOwnError(null);
      change({ name: cutName(typed, nameMaxLength) });
    },
    setAvatar: change as (changed: Partial<Omit<typeof fields, 'name'>>) => void,
    chooseImage: (file: File) => void chooseImage(file),
    save() {
      // The caller's next error will be about the values submitted now, so it may be shown again.
      setErrorStale(false);
      setOwnError(ruleError);
      if (!ruleError && !isPreparing && !isLoading) onSubmit(values, changesOf(values));
    },
  };
}
