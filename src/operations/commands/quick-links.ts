/*
 * Carries the user's edits of a link list over to the list the backend holds now, so that sending
 * a whole list does not undo what others changed meanwhile. `onPresentLinks` fetches the current
 * links, and `redoLinkChanges` compares the list the user started from with the one they want and
 * replays the differences. Links are matched by `id`.
 */
import { sameJson } from '../../shared/equality';
import { syncDocuments } from '../../shared/graphql';
import { mergeEdits } from '../../shared/merge-edits';
import {
  MAX_QUICK_LINKS,
  QUICK_LINKS_FULL_TEXT,
  type QuickLinkInput,
  type UpdateOrganizationRequest,
} from '../../shared/workspace-commands';
import type { WorkspaceBackend } from '../backend';

type Links = readonly QuickLinkInput[];

/** Applies the difference between two lists to the current list, field by field. */
function redoLinkChanges(present: Links, from: Links, to: Links): QuickLinkInput[] {
  const before = new Map(from.map((link) => [link.id, link]));
  const after = new Map(to.map((link) => [link.id, link]));
  const kept = present.flatMap((link) => {
    const [known, wanted] = [before.get(link.id), after.get(link.id)];
    // A link missing from the wanted list was either deleted by the user (known) or added by
    // somebody else (unknown); only the former is dropped.
    if (!wanted) return known ? [] : [link];
    return [known ? redoLinkChange(link, known, wanted) : wanted];
  });
  const presentIds = new Set(present.map(({ id }) => id));
  // With before [A, B], wanted [A, B2, C] and present [A], B2 and C are appended; had B been left
  // unedited, its deletion by a colleague would stand.
  const isChanged = (link: QuickLinkInput) => !sameJson(before.get(link.id), link);
  return [...kept, ...to.filter((link) => !presentIds.has(link.id) && isChanged(link))];
}

function redoLinkChange(present: QuickLinkInput, from: QuickLinkInput, to: QuickLinkInput): QuickLinkInput {
  const { iconType, iconValue } = to;
  // The value of an icon means nothing without its type.
  const hasNewIcon = from.iconType !== iconType || from.iconValue !== iconValue;
  return { ...mergeEdits(from, to, present), ...(hasNewIcon && { iconType, iconValue }) };
}

/** The backend replaces the whole list, so the current one is read first: colleagues may have added links. */
export async function onPresentLinks(
  backend: WorkspaceBackend,
  request: UpdateOrganizationRequest,
): Promise<UpdateOrganizationRequest> {
  const { organizationId, quickLinks, knownQuickLinks } = request;
  if (!quickLinks || !knownQuickLinks) return request;
  const { links } = await backend.request<{ links: QuickLinkInput[] }>(syncDocuments.organizationQuickLinks, {
    orgId: organizationId,
  });
  const merged = redoLinkChanges(links, knownQuickLinks, quickLinks);
  // A list already over the limit may still be edited or shortened, but not grow.
  if (merged.length > Math.max(links.length, MAX_QUICK_LINKS)) throw new Error(QUICK_LINKS_FULL_TEXT);
  return { ...request, quickLinks: merged };
}
