/** Checks the request of a workflow and splits it into mutations. */
import { codedError } from '../../../shared/coded-error';
import type {
  ContactChanges,
  ContactImportEntry,
  ContactMutations,
  ContactScope,
  ContactWorkflowRequest,
} from '../../../shared/contact-requests';
import { isFilledText, isRecord } from '../../../shared/records';

const MAX_ITEMS = 10_000;
/**
 * 120 people make three steps of 50, 50 and 20, and each step can fail without the others.
 */
const IMPORT_BATCH_SIZE = 50;
const MAX_NAME_CODE_POINTS = 80;
const MAX_LABELS_PER_TYPE = 10;

const labelTypes = ['company', 'position'] as const;

type StepOperation = 'import' | 'update' | 'setAttributeOptions' | 'setSubgroup';

/** One mutation of a workflow. */
export type ContactWorkflowStep = {
  /**
   * Maps each operation to its own shape and joins them into a union, so checking `operation` also
   * narrows `args`.
   */
  [Operation in StepOperation]: {
    operation: Operation;
    args: ContactMutations[Operation]['input'];
    /** Identifies the step in the result: the people of a batch, a contact, or the name of a change. */
    keys: string[];
  };
}[StepOperation];

/** Validates the request, which comes from the page; throws the code of the first fault. */
export function planSteps(request: ContactWorkflowRequest): ContactWorkflowStep[] {
  // The request may be null or have any shape at runtime despite its type, hence the optional
  // access. Since the steps are returned only once all are checked, a fault in the last part also
  // discards those planned before it.
  demand(isFilledText(request?.organizationId), 'INVALID_CONTACT_WORKFLOW');
  const { organizationId } = request;
  switch (request.kind) {
    case 'import':
      return importSteps(organizationId, request.contacts);
    case 'save':
      return saveSteps({ organizationId, contactId: request.contactId }, request.changes);
    case 'assign':
      return assignSteps(organizationId, request.contactIds, request.subgroupId);
    default:
      throw codedError('INVALID_CONTACT_WORKFLOW');
  }
}

function importSteps(organizationId: string, entries: ContactImportEntry[]): ContactWorkflowStep[] {
  const isEntry = (entry: unknown) =>
    isRecord(entry) && isFilledText(entry.telegramUserId) && typeof entry.name === 'string';
  // Must come before the list is mapped: an entry of null would otherwise fail there with a plain
  // TypeError instead of the code.
  demand(isListOf(entries, isEntry), 'INVALID_CONTACT_IMPORT');
  // A person who is listed twice keeps the first position and the last values.
  const people = [...new Map(entries.map((entry) => [entry.telegramUserId, entry])).values()];
  const steps: ContactWorkflowStep[] = [];
  for (let start = 0; start < people.length; start += IMPORT_BATCH_SIZE) {
    const contacts = people.slice(start, start + IMPORT_BATCH_SIZE);
    const keys = contacts.map(({ telegramUserId }) => telegramUserId);
    steps.push({ operation: 'import', args: { organizationId, contacts }, keys });
  }
  return steps;
}

function saveSteps(scope: ContactScope, changes: ContactChanges): ContactWorkflowStep[] {
  demand(isFilledText(scope.contactId) && isRecord(changes), 'INVALID_CONTACT_SAVE');
  const { name, subgroupId, seen } = changes;
  // The steps come in a fixed order, name, company, position, subgroup, however the changes are
  // ordered. An undefined change gets no step, so empty changes give an empty list.
  const steps: ContactWorkflowStep[] = [];
  if (name !== undefined) {
    demand(isName(name), 'INVALID_CONTACT_NAME');
    const args = { ...scope, firstName: name.firstName, lastName: name.lastName, seen: seen?.name };
    steps.push({ operation: 'update', args, keys: ['name'] });
  }
  for (const type of labelTypes) {
    const optionIds = changes[type];
    if (optionIds === undefined) continue;
    // An empty list is valid and differs from undefined: it is sent on as a choice of no options.
    demand(
      Array.isArray(optionIds) && optionIds.length <= MAX_LABELS_PER_TYPE && optionIds.every(isFilledText),
      'INVALID_CONTACT_ATTRIBUTES',
    );
    const seenIds = seen?.[type];
    // Without seen ids `seen` stays undefined rather than becoming an object without ids.
    const args = { ...scope, type, optionIds, seen: seenIds && { optionIds: seenIds } };
    steps.push({ operation: 'setAttributeOptions', args, keys: [type] });
  }
  // Null passes this check and is a choice of its own; only undefined leaves the subgroup alone.
  if (subgroupId !== undefined) {
    demand(isSubgroupChoice(subgroupId), 'INVALID_SUBGROUP');
    steps.push({ operation: 'setSubgroup', args: { ...scope, subgroupId }, keys: ['subgroup'] });
  }
  return steps;
}

function assignSteps(
  organizationId: string,
  contactIds: string[],
  subgroupId: string | null,
): ContactWorkflowStep[] {
  // Here undefined is refused, because an assignment without a subgroup has nothing to do.
  demand(isListOf(contactIds, isFilledText) && isSubgroupChoice(subgroupId), 'INVALID_CONTACT_ASSIGNMENT');
  // A contact listed twice gets one step, at its first position.
  return [...new Set(contactIds)].map((contactId) => ({
    operation: 'setSubgroup',
    args: { organizationId, contactId, subgroupId },
    keys: [contactId],
  }));
}

function demand(holds: boolean, code: string): void {
  if (!holds) throw codedError(code);
}

/**
 * Refuses an empty list too. The limit applies before duplicates are merged, so 10,001 entries for
 * one person are too many.
 */
function isListOf(list: unknown, isItem: (item: unknown) => boolean): boolean {
  return Array.isArray(list) && list.length > 0 && list.length <= MAX_ITEMS && list.every(isItem);
}

function isSubgroupChoice(subgroupId: unknown): boolean {
  return subgroupId === null || isFilledText(subgroupId);
}

function isName(name: unknown): boolean {
  if (!isRecord(name) || typeof name.firstName !== 'string' || typeof name.lastName !== 'string')
    return false;
  // Spreading counts code points, not UTF-16 units: 80 emoji pass although their `length` is 160.
  // The joining space counts only between two filled parts, so 40 + 40 letters make 81 and are
  // refused.
  const { length } = [...`${name.firstName} ${name.lastName}`.trim()];
  return length > 0 && length <= MAX_NAME_CODE_POINTS;
}
