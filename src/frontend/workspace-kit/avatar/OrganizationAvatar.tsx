import { type CSSProperties, useState } from 'react';
import type { Organization } from '../../../shared/workspace-records';
import { avatarInitials, avatarSolidColor } from '../../foundation/avatars';
import { classNames } from '../../foundation/ui';
import { WORKSPACE_ICONS } from './avatarChoices';
import styles from './OrganizationAvatar.module.css';
import { workspacePictureUrl } from './workspacePictureUrl';

interface OrganizationAvatarProps {
  /** A workspace or a subgroup. */
  organization: Partial<
    Pick<Organization, 'name' | 'avatarType' | 'avatarColor' | 'avatarIcon' | 'avatarImage'>
  >;
  /** In pixels. */
  size?: number;
  /** "neon" draws the icon or initials in the colour, without a background. */
  variant?: 'default' | 'neon';
  className?: string;
}

interface AvatarTileProps extends OrganizationAvatarProps {
  /** A URL that is safe to load; it is shown instead of the record's own picture. */
  pictureUrl: string | null;
  pictureAlt: string;
}

const HEX_COLOR = /^#(?:[0-9a-f]{3}){1,2}$/i;

export function OrganizationAvatar(props: OrganizationAvatarProps) {
  return (
    <AvatarTile
      {...props}
      pictureUrl={workspacePictureUrl(props.organization.avatarImage)}
      pictureAlt="Workspace avatar"
    />
  );
}

/** A picture, an icon or initials in a rounded square. Initials replace a picture that fails to load. */
export function AvatarTile({
  organization: { name, avatarType, avatarColor, avatarIcon },
  size = 32,
  variant = 'default',
  className,
  pictureUrl,
  pictureAlt,
}: AvatarTileProps) {
  const [failedUrl, setFailedUrl] = useState<string | null>(null);
  const color = avatarColor && HEX_COLOR.test(avatarColor) ? avatarColor : avatarSolidColor({ name });
  const { Icon } = WORKSPACE_ICONS.find(({ id }) => id === avatarIcon) ?? WORKSPACE_ICONS[0];
  const hasPicture = avatarType === 'image' && pictureUrl && pictureUrl !== failedUrl;

  return (
    <span
      className={classNames(styles.tile, !hasPicture && styles[variant], className)}
      style={{ '--size': `${size}px`, '--color': color } as CSSProperties}
    >
      {hasPicture ? (
        <img src={pictureUrl} alt={pictureAlt} draggable={false} onError={() => setFailedUrl(pictureUrl)} />
      ) : (
        <span aria-hidden="true" className={styles.content}>
          {avatarType === 'icon' ? (
            <Icon size={Math.round(size * (variant === 'neon' ? 0.55 : 0.5))} />
          ) : (
            avatarInitials(name) || 'Z'
          )}
        </span>
      )}
    </span>
  );
}
