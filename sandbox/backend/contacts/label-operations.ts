/*
 * Creates, renames, archives, restores and deletes the labels of a directory. Each resolver takes
 * a view from the request context, checks rights, names and the label's state, and stores a new
 * record through `writeLabel`, which sets the revision and tells the listener. Renaming and
 * deleting first go through `confirmed`, which compares the revision that the caller last saw.
 * Broken rules are thrown as refusals, whereas outcomes that the caller can act on return the
 * label with a `mutationStatus`. Deleted labels stay in the directory's map with a flag, so
 * lookups have to pass over them.
 */
import type { LabelType } from '../../world/contacts';
import type { OperationFamily, RequestContext, Services } from '../operations/family';
import { comparisonForm, type Directory } from './directory';
import type { Contact, Label } from './records';
import { labelSchema } from './schema';
import { type DirectoryView, refuse } from './view';

const MAX_LABELS = 10_000;

interface OfType {
  organizationId: string;
  type: LabelType;
}

interface LabelInput extends OfType {
  optionId: string;
}

interface ConfirmedInput extends LabelInput {
  expectedRev: string;
  confirmInUse?: boolean | null;
}

/** The company and position labels: every member may add one, but only managers may change existing ones. */
export function contactLabelOperations({ contacts }: Services): OperationFamily {
  /** Confirmed first while contacts have the label, and not made if the label has changed since. */
  function confirmed<Input>(change: (view: DirectoryView, label: Label, input: Input) => Label) {
    return ({ input }: { input: ConfirmedInput & Input }, context: RequestContext) => {
      const view = contacts.viewOf(context, input.organizationId);
      if (!view.isManager) throw refuse('CONTACT_ATTRIBUTE_ADMIN_REQUIRED');
      const label = livingLabel(view.directory, input);
      // Checked before the confirmation, so that nobody is asked to confirm a change to a label
      // they have not seen in its present state. The answer carries the current label, whose `rev`
      // can be sent as the next `expectedRev`.
      if (label.rev !== input.expectedRev) return { ...label, mutationStatus: 'stale' };
      if (!input.confirmInUse && carriersOf(view.directory, label).length > 0) {
        return { ...label, mutationStatus: 'confirmation_required' };
      }
      return applied(change(view, label, input));
    };
  }

  return {
    schema: labelSchema,
    resolvers: {
      createContactAttributeOption({ input }: { input: OfType & { name: string } }, context) {
        const { directory } = contacts.viewOf(context, input.organizationId);
        const name = validName(input.name);
        // An archived namesake must be restored rather than duplicated, and an active one is
        // returned as it is without a write, so repeating a request creates nothing new.
        const namesake = labelNamed(directory, input.type, name);
        if (namesake?.status === 'archived') throw refuse('CONTACT_ATTRIBUTE_RESTORE_REQUIRED');
        if (namesake) return { ...namesake, mutationStatus: 'existing' };
        // The size includes archived and deleted labels, because deleting sets a flag and leaves
        // the entry in the map.
        if (directory.labels.size >= MAX_LABELS) throw refuse('CONTACT_ATTRIBUTE_WORKSPACE_LIMIT_EXCEEDED');
        return applied(
          directory.writeLabel((stamp) =>
            directory.newLabel(directory.newId('label'), input.type, name, stamp),
          ),
        );
      },

      renameContactAttributeOption: confirmed(({ directory }, label, input: { name: string }) => {
        const name = validName(input.name);
        // With no namesake the fallback is the label itself, which passes. So does a change of
        // case alone: renaming `Acme` to `ACME` finds the same record, since both compare as
        // `acme`.
        if ((labelNamed(directory, label.type, name) ?? label) !== label)
          throw refuse('CONTACT_ATTRIBUTE_NAME_CONFLICT');
        return directory.writeLabel(() => ({ ...label, name, normalizedName: comparisonForm(name) }));
      }),

      deleteContactAttributeOption: confirmed(({ directory }, label) => {
        // The label is taken off its contacts before it is marked deleted, so no living contact
        // refers to a deleted label. Each contact gets its own log entry and revision.
        // `carriersOf` returns a separate array, so these writes do not disturb the loop.
        for (const contact of carriersOf(directory, label)) {
          const rest = contact.labelIds[label.type].filter((id) => id !== label.id);
          const labelIds = { ...contact.labelIds, [label.type]: rest };
          directory.write({ action: 'attributes_changed', actorId: null }, () => ({ ...contact, labelIds }));
        }
        return directory.writeLabel(() => ({ ...label, deleted: true }));
      }),

      setContactAttributeOptionArchived({ input }: { input: LabelInput & { archived: boolean } }, context) {
        const { directory, isManager } = contacts.viewOf(context, input.organizationId);
        // Creating a label of that name has the same effect as restoring it, so everybody may restore one.
        if (input.archived && !isManager) throw refuse('CONTACT_ATTRIBUTE_ADMIN_REQUIRED');
        const label = livingLabel(directory, input);
        return applied(
          directory.writeLabel(() => ({ ...label, status: input.archived ? 'archived' : 'active' })),
        );
      },
    },
  };
}

function applied(label: Label) {
  return { ...label, mutationStatus: 'applied' };
}

function validName(name: string): string {
  if (name.trim() === '') throw refuse('INVALID_CONTACT_ATTRIBUTE_NAME');
  return name.trim();
}

/**
 * An unknown id gives an undefined type and is refused just like a label of the other type.
 * Archived labels pass, otherwise they could not be restored.
 */
function livingLabel({ labels }: Directory, { optionId, type }: LabelInput): Label {
  const label = labels.get(optionId);
  if (label?.type !== type) throw refuse(`invalid_contact_${type}_option`);
  if (label.deleted) throw refuse('CONTACT_ATTRIBUTE_OPTION_DELETED');
  return label;
}

function labelNamed({ labels }: Directory, type: LabelType, name: string): Label | undefined {
  const wanted = comparisonForm(name);
  return [...labels.values()].find(
    (label) => !label.deleted && label.type === type && label.normalizedName === wanted,
  );
}

function carriersOf({ contacts }: Directory, { type, id }: Label): Contact[] {
  return [...contacts.values()].filter(
    (contact) => !contact.isDeleted && contact.labelIds[type].includes(id),
  );
}
