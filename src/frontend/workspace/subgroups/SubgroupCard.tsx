/*
 * Draws one subgroup as a clickable card with its name, figures, avatar and menu. It holds no
 * state: access, role, figures and menu items are worked out by the caller and passed in. Figures
 * is a component of its own because the side panel shows the same line of numbers.
 */
import type { CSSProperties } from 'react';
import type { Subgroup } from '../../../shared/workspace-records';
import { type BasicMenuItem, RoleTag } from '../../foundation/ui';
import { OrganizationAvatar } from '../../workspace-kit/avatar';
import { Card, CardMenu, UNKNOWN_FIGURE } from '../common';
import styles from './subgroups.module.css';
import type { Figure } from './useSubgroupFigures';

const DEFAULT_TINT = '#4CAF50';

interface SubgroupCardProps {
  subgroup: Subgroup;
  figures: readonly Figure[];
  /** False when the viewer is known not to be in the subgroup. */
  hasAccess: boolean;
  isTeamLead: boolean;
  menuItems: readonly BasicMenuItem[];
  onOpen(): void;
}

export function SubgroupCard({
  subgroup,
  figures,
  hasAccess,
  isTeamLead,
  menuItems,
  onOpen,
}: SubgroupCardProps) {
  // An empty colour falls back to the default too, because of the ||. The cast is needed because
  // CSSProperties does not know custom properties such as --tint.
  const tint = { '--tint': subgroup.avatarColor || DEFAULT_TINT } as CSSProperties;
  return (
    <Card label={subgroup.name} className={styles.card} style={tint} onClick={onOpen}>
      <div className={styles.texts}>
        <div className={styles.nameRow}>
          <h3 className={styles.name} dir="auto" title={subgroup.name}>
            {subgroup.name}
          </h3>
          {isTeamLead && <RoleTag variant="team_lead" />}
        </div>
        {!hasAccess && <p className={styles.outsider}>You are not part of this subgroup</p>}
        <Figures figures={figures} />
      </div>
      <OrganizationAvatar organization={subgroup} size={48} variant="neon" />
      <CardMenu menuItems={menuItems} />
    </Card>
  );
}

/**
 * A count of 0 is shown as 0; only an unknown count gives the placeholder. The noun is the React
 * key, so the figures of one list need different nouns.
 */
export function Figures({ figures }: { figures: readonly Figure[] }) {
  return (
    <p className={styles.figures}>
      {figures.map(({ count, noun }) => (
        <span key={noun}>
          <b>{count?.toLocaleString() ?? UNKNOWN_FIGURE}</b> {noun}
        </span>
      ))}
    </p>
  );
}
