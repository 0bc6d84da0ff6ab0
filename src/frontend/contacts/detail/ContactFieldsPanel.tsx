/*
 * Renders a contact's labels, subgroup, visibility, owner and the colleagues who know it as one
 * definition list. The panel hands the same contact, edits and busy flag to the label and subgroup
 * fields, which switch between a read view and a control on `edits.editing`. Those controls keep
 * no state here: they take their value from `edits.draft` and report changes through `edits.edit`,
 * so nothing in this code saves. Visibility, owner and known-by have no edit control and are
 * dimmed while the rest is being edited.
 */
import type { ReactNode } from 'react';
import type { ContactAttributeType, ContactRecord } from '../../../shared/contact-records';
import { AvatarStack, AvatarTelegram } from '../../foundation/avatars';
import { Message } from '../../foundation/icons';
import { Badge, Chip, classNames, IconButton, Select, TagPicker } from '../../foundation/ui';
import {
  type ContactCapabilityState,
  knownByUserIds,
  type NamedItem,
  type NameMap,
  useContactOwnerName,
  WORKSPACE_MEMBER,
} from '../model';
import { NO_SUBGROUP, subgroupIdOf } from './AssignContactSubgroupDialog';
import styles from './ContactDetailDrawer.module.css';
import { LABEL_FIELDS, LABEL_TYPES } from './drafts';
import type { ContactEdits } from './useContactEdits';
import type { LabelOptions } from './useLabelOptions';

interface FieldProps {
  contact: ContactRecord;
  edits: ContactEdits;
  busy: boolean;
}

interface LabelFieldProps extends FieldProps {
  type: ContactAttributeType;
  labels: LabelOptions;
}

interface SubgroupFieldProps extends FieldProps {
  capabilities: ContactCapabilityState;
  subgroups: readonly NamedItem[];
}

interface ContactFieldsPanelProps extends Omit<LabelFieldProps, 'type'>, SubgroupFieldProps {
  /** Of the colleagues who know the contact. */
  names: NameMap;
  /** Absent when the viewer is the owner. */
  onMessageOwner?(): void;
}

/**
 * A limited contact with an `accessCount` of 3 reads “Limited — 3 people”; a count of 0 or an
 * absent one leaves just “Limited”. Modes other than limited and private fall through to
 * “Everyone”.
 */
function describeVisibility({ visibilityMode, accessCount }: ContactRecord): string {
  if (visibilityMode === 'limited') return accessCount ? `Limited — ${accessCount} people` : 'Limited';
  return visibilityMode === 'private' ? 'Only you' : 'Everyone';
}

export function ContactFieldsPanel({
  labels,
  capabilities,
  subgroups,
  names,
  onMessageOwner,
  ...field
}: ContactFieldsPanelProps) {
  const { contact, edits } = field;
  const knownBy = knownByUserIds(contact);
  // Ids without an entry in `names` read as WORKSPACE_MEMBER. An empty list joins to an empty
  // string, which `||` turns into “No one”; `??` would let the blank through.
  const knownByNames = knownBy.map((id) => names.get(id) ?? WORKSPACE_MEMBER).join(', ') || 'No one';
  return (
    <dl className={styles.card}>
      {LABEL_TYPES.map((type) => (
        <Field key={type} label={LABEL_FIELDS[type].title}>
          <ContactLabelField type={type} labels={labels} {...field} />
        </Field>
      ))}
      <Field label="Subgroup">
        <SubgroupField capabilities={capabilities} subgroups={subgroups} {...field} />
      </Field>
      <Field label="Visibility" dimmed={edits.editing}>
        {describeVisibility(contact)}
      </Field>
      <Field label="Contact Owner" dimmed={edits.editing}>
        <ContactOwner ownerId={contact.recordOwnerId} onMessage={onMessageOwner} />
      </Field>
      <Field label="Known by" dimmed={edits.editing}>
        <span title={knownByNames}>
          {knownBy.length > 0 ? (
            <AvatarStack userIds={knownBy} size={20} max={4} aria-label={knownByNames} />
          ) : (
            knownByNames
          )}
        </span>
      </Field>
    </dl>
  );
}

function Field({ label, dimmed, children }: { label: string; dimmed?: boolean; children: ReactNode }) {
  return (
    <div className={classNames(styles.field, dimmed && styles.dimmed)}>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/**
 * The read view shows the labels stored on the contact, the picker those in the draft, so unsaved
 * choices disappear from view once editing ends. Renaming and deleting an option both go through
 * `changeOption`: leaving out the name means deletion.
 */
function ContactLabelField({ type, contact, edits, labels, busy }: LabelFieldProps) {
  const field = LABEL_FIELDS[type];
  if (!edits.editing) {
    const held = contact[field.labels];
    if (held.length === 0) return <span className={styles.muted}>Not set</span>;
    return held.map((label) => <Chip key={label.id} option={label} />);
  }
  return (
    <TagPicker
      className={styles.grow}
      aria-label={field.title}
      noun={type}
      placeholder={`${field.title} not set`}
      values={edits.draft[type]}
      options={labels.offers[type].options}
      hasMore={labels.offers[type].nextToken !== null}
      disabled={busy}
      canManage={labels.canManageVocabulary}
      onChange={(values) => edits.edit({ [type]: values })}
      onQueryChange={(query) => labels.loadAttributeOptions(type, query)}
      onLoadMore={(query) => labels.loadAttributeOptions(type, query, true)}
      onCreate={(name) => labels.createAttribute(type, name)}
      onRename={(option, name) => labels.changeOption(type, option.id, name)}
      onDelete={(option) => void labels.changeOption(type, option.id)}
    />
  );
}

function SubgroupField({
  contact: { subgroupId },
  edits,
  busy,
  capabilities,
  subgroups,
}: SubgroupFieldProps) {
  // The contact's present subgroup stays in the list even when the user could not assign it anew;
  // without it the select would have a value that matches none of its options.
  const assignable = subgroups.filter(
    ({ id }) => id === subgroupId || capabilities.assignableSubgroupIds.includes(id),
  );
  // Moving a contact out of its subgroup takes the right to remove it from there, however many
  // others are assignable. A contact without a subgroup just needs one that it can be put into.
  const canChoose = subgroupId
    ? capabilities.removableSubgroupIds.includes(subgroupId)
    : assignable.length > 0;

  // When the user may not choose, editing falls through to the badge below, which then also
  // carries the hint.
  if (edits.editing && canChoose)
    return (
      <Select
        fullWidth
        aria-label="Contact subgroup"
        options={[NO_SUBGROUP, ...assignable].map(({ id, name }) => ({ value: id, label: name }))}
        value={edits.draft.subgroupId ?? NO_SUBGROUP.id}
        disabled={busy}
        onChange={(choice) => edits.edit({ subgroupId: subgroupIdOf(choice) })}
      />
    );
  // An id that is missing from `subgroups` is told apart from having no subgroup at all.
  const name = subgroupId
    ? (subgroups.find(({ id }) => id === subgroupId)?.name ?? 'Subgroup unavailable')
    : NO_SUBGROUP.name;
  return (
    <>
      <Badge variant="neutral">{name}</Badge>
      {edits.editing && (
        <small className={styles.muted}>
          Members can assign contacts only to subgroups they belong to; no available subgroup is assignable.
        </small>
      )}
    </>
  );
}

/**
 * A missing `onMessage` is the sign that the viewer is the owner, hence “(You)” and no button. The
 * digit test keeps `Number` from giving the avatar NaN for an id that is not numeric.
 */
function ContactOwner({ ownerId, onMessage }: { ownerId: string; onMessage?(): void }) {
  const name = useContactOwnerName(ownerId);
  return (
    <>
      {/^\d+$/.test(ownerId) && <AvatarTelegram user_id={Number(ownerId)} size={22} />}
      <span className={styles.grow}>{onMessage ? name : `${name} (You)`}</span>
      {onMessage && (
        <IconButton size="sm" aria-label={`Message ${name}`} onClick={onMessage}>
          <Message />
        </IconButton>
      )}
    </>
  );
}
