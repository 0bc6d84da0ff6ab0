/*
 * Loads the company and position options by search and page, and keeps the labels in the draft and
 * on the contact in step with them. Each read is recorded as the newest of its type, and an answer
 * that a later read has overtaken is dropped. Renames and deletions run one at a time; if the
 * answer asks for confirmation, the action is held until the user confirms or dismisses it. A
 * change that took effect is applied to the offers, the draft and the contact together.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type {
  ContactAttributeOption,
  ContactAttributeType,
  ContactRecord,
} from '../../../shared/contact-records';
import { ScopeGuard, useLatest } from '../../foundation/kit';
import { describeContactError, onTablesChanged } from '../model';
import { LABEL_FIELDS, LABEL_TYPES, refreshLabels } from './drafts';
import type { ContactEdits } from './useContactEdits';
import type { Operations } from './useOperations';

const PAGE_SIZE = 50;
/** The most options that the main process returns at once. */
const MAX_PAGE_SIZE = 200;
const MAX_LABELS = 10;
const OPTION_TABLES = ['contact_attribute_options', 'contact_attribute_projection_state'];

interface Offer {
  /** The search that the options belong to. */
  search: string;
  options: readonly ContactAttributeOption[];
  nextToken: string | null;
}

/** A rename (with a name) or a deletion (without one) that waits for the user's confirmation. */
interface OptionAction {
  option: ContactAttributeOption;
  name?: string;
  requestId: string;
}

const NO_OFFER: Offer = { search: '', options: [], nextToken: null };

/**
 * The entry with the same id is removed first, so a renamed option appears once and moves to its
 * alphabetical place. When it is no longer offered, only the removal happens.
 */
function withOption(options: Offer['options'], option: ContactAttributeOption, isOffered = true) {
  const others = options.filter(({ id }) => id !== option.id);
  return isOffered ? [...others, option].sort((a, b) => a.name.localeCompare(b.name)) : others;
}

export type LabelOptions = ReturnType<typeof useLabelOptions>;

/** The workspace's companies and positions as the drawer offers, creates, renames and deletes them. */
export function useLabelOptions(
  contact: ContactRecord,
  canManageVocabulary: boolean,
  edits: ContactEdits,
  operations: Operations,
  onChanged: (contact: ContactRecord) => void,
) {
  const { organizationId } = contact;
  // Commands read this after waiting for an answer, when the contact and draft of the render that
  // started them may be outdated.
  const latest = useLatest({ contact, draft: edits.draft });
  // A ref takes effect at once, so a read started right after a new search already uses it; state
  // would still hold the old search.
  const searches = useRef({ company: '', position: '' });
  const [offers, setOffers] = useState({ company: NO_OFFER, position: NO_OFFER });
  const [optionAction, setOptionAction] = useState<OptionAction | null>(null);
  // Each type has its own guard, so that a read of positions does not invalidate one of companies.
  // They are created once, because new guards at each render would lose track of reads under way.
  const [reads] = useState(() => ({ company: new ScopeGuard(), position: new ScopeGuard() }));
  const latestReads = useRef<{ [Type in ContactAttributeType]?: Promise<void> }>({});
  const isActionRunning = useRef(false);

  const changeOptions = (type: ContactAttributeType, change: (held: Offer['options']) => Offer['options']) =>
    setOffers((held) => ({ ...held, [type]: { ...held[type], options: change(held[type].options) } }));

  /** Loads the next page of the search, or reloads as many options as were loaded before. */
  function readOffer(type: ContactAttributeType, append = false): Promise<void> {
    const read = fetchOffer(type, append);
    latestReads.current[type] = read;
    return read;
  }

  async function fetchOffer(type: ContactAttributeType, append: boolean): Promise<void> {
    const isLatest = reads[type].beginLatest();
    const search = searches.current[type];
    const held = offers[type];
    // A reload must not shorten a list that the user has extended: 120 loaded options ask for 120,
    // and 230 ask for the maximum of 200. A further page or a different search has depth 0 and
    // asks for 50.
    const depth = append || held.search !== search ? 0 : held.options.length;
    const chosenIds = [...contact[LABEL_FIELDS[type].ids], ...edits.draft[type].map(({ id }) => id)];
    const page = await window.zulvo.contacts.attributeOptions({
      organizationId,
      type,
      search: search || null,
      nextToken: append ? held.nextToken : null,
      limit: Math.min(Math.max(PAGE_SIZE, depth), MAX_PAGE_SIZE),
      includeArchivedOptionIds: [...new Set(chosenIds)],
    });
    // An overtaken read must change neither the offers nor the draft.
    if (!isLatest()) return;
    // Options are keyed by id, so one that is on both the held and the new page is kept once, in
    // its earlier place but with the newer data.
    setOffers((now) => {
      const options = new Map(
        [...(append ? now[type].options : []), ...page.items].map((item) => [item.id, item]),
      );
      return { ...now, [type]: { search, options: [...options.values()], nextToken: page.nextToken } };
    });
    edits.reviseLabels(type, (labels) => refreshLabels(labels, page.selectedOptions, page.deletedOptionIds));
  }

  const reload = useEffectEvent(() => {
    for (const type of LABEL_TYPES)
      readOffer(type).catch((error) => operations.setMessage(describeContactError(error)));
  });
  // As a string, this is compared by content: a new record object with the same revision and
  // labels causes no reload.
  const labelsVersion = JSON.stringify([contact.rev, contact.companies, contact.positions]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the contact's labels are part of every read
  useEffect(() => {
    reload();
    return onTablesChanged(organizationId, OPTION_TABLES, () => reload());
  }, [organizationId, labelsVersion]);

  function applyOption(option: ContactAttributeOption): void {
    const { labels, ids } = LABEL_FIELDS[option.type];
    const held = latest.current.contact;
    const deletedIds = option.deleted ? [option.id] : [];
    // An option that is not active stays in the list only while the stored contact carries it; a
    // deleted one is removed in either case.
    const isOffered = !option.deleted && (option.status === 'active' || held[ids].includes(option.id));
    changeOptions(option.type, (options) => withOption(options, option, isOffered));
    edits.reviseLabels(option.type, (chosen) => refreshLabels(chosen, [option], deletedIds));
    onChanged({
      ...held,
      [labels]: refreshLabels(held[labels], [option], deletedIds),
      [ids]: held[ids].filter((id) => !deletedIds.includes(id)),
    });
  }

  /** Returns whether the change took effect. */
  async function runAction(action: OptionAction, confirmInUse: boolean): Promise<boolean> {
    // The running flag is a ref because a second click can come before the next render, when state
    // would still say that nothing runs.
    if (isActionRunning.current || !canManageVocabulary) return false;
    const { option, name, requestId } = action;
    const request = {
      organizationId,
      optionId: option.id,
      type: option.type,
      expectedRev: option.rev,
      requestId,
      confirmInUse,
    };
    isActionRunning.current = true;
    // The result has three cases: undefined after a failure, null when nothing remains to be
    // asked, and an action when the user must confirm.
    const next = await operations.perform(async (isOpen): Promise<OptionAction | null> => {
      const { contacts } = window.zulvo;
      const answer = await (name === undefined
        ? contacts.deleteAttributeOption(request)
        : contacts.renameAttributeOption({ ...request, name }));
      if (!isOpen()) return null;
      const isStale = answer.mutationStatus === 'stale';
      if (isStale) operations.setMessage('This option changed. Review its current name and confirm again.');
      // The answer replaces the option, so the confirmed request expects the revision just
      // received and not the outdated one. It also gets a request id of its own.
      if (isStale || answer.mutationStatus === 'confirmation_required')
        return { option: answer, name, requestId: crypto.randomUUID() };
      applyOption(answer);
      return null;
    });
    isActionRunning.current = false;
    // A failed action stays pending, so that its dialog shows the error and can try again.
    const pending = next === undefined ? action : next;
    // A confirmed action writes its result only if it is still the one being asked about;
    // otherwise a dialog dismissed during the request would reappear. A first attempt has no
    // dialog yet, so it always writes.
    setOptionAction((asked) => (confirmInUse && asked !== action ? asked : pending)); // or closed meanwhile
    return pending === null;
  }

  return {
    offers,
    canManageVocabulary,
    optionAction,
    dismissOptionAction() {
      operations.setMessage(null);
      setOptionAction(null);
    },
    confirmOptionAction: () => optionAction && void runAction(optionAction, true),
    /** Renames an offered option, or deletes it when no name is given. */
    async changeOption(type: ContactAttributeType, optionId: string, name?: string): Promise<boolean> {
      // Only loaded options are searched; an unknown id gives false without a request.
      const option = offers[type].options.find(({ id }) => id === optionId);
      return option ? runAction({ option, name, requestId: crypto.randomUUID() }, false) : false;
    },
    /** Resolves when the offer is that of the latest search. When one fails, the previous options stay. */
    async loadAttributeOptions(type: ContactAttributeType, search: string, append = false): Promise<void> {
      searches.current[type] = search;
      void readOffer(type, append);
      let read: Promise<void> | undefined;
      // If “ab” is searched while the read for “a” is under way, the newest promise changes and
      // the loop waits for that one too, so both callers finish with the offer for “ab”. Failures
      // are swallowed here, which lets the loop go on to a newer read.
      while (read !== latestReads.current[type]) {
        read = latestReads.current[type];
        await read?.catch(() => {});
      }
    },
    /** Rejects if it was not created, after the reason is shown. */
    async createAttribute(type: ContactAttributeType, name: string): Promise<void> {
      const isCreated = await operations.perform(async () => {
        const option = await window.zulvo.contacts.createAttributeOption({ organizationId, type, name });
        changeOptions(type, (options) => withOption(options, option));
        // The draft is read after the creation, so labels chosen meanwhile are kept. With 10
        // labels already chosen, the new option is created and offered but not added to the draft.
        const chosen = latest.current.draft[type];
        if (chosen.length < MAX_LABELS && !chosen.some(({ id }) => id === option.id))
          edits.edit({ [type]: [...chosen, option] });
        return true;
      });
      // A failed operation yields no value, so anything but true means that the label was not
      // created.
      if (!isCreated) throw new Error('The label was not created');
    },
  };
}
