import { syncDocuments } from '../../shared/graphql';
import {
  MAX_QUICK_LINKS,
  QUICK_LINKS_FULL_TEXT,
  type QuickLinkInput,
  type UpdateOrganizationRequest,
} from '../../shared/workspace-commands';
import type { WorkspaceBackend } from '../backend';

type Links = readonly QuickLinkInput[];

/** Applies the difference between two lists to the current list. */
function redoLinkChanges(present: Links, from: Links, to: Links): QuickLinkInput[] {
  const before = new Map(from.map((link) => [link.id, JSON.stringify(link)]));
  const after = new Map(to.map((link) => [link.id, link]));
  const isChanged = (link: QuickLinkInput) => before.get(link.id) !== JSON.stringify(link);
  const kept = present.flatMap((link) => {
    const wanted = after.get(link.id);
    if (!wanted) return before.has(link.id) ? [] : [link];
    return [isChanged(wanted) ? wanted : link];
  });
  const presentIds = new Set(present.map(({ id }) => id));
  return [...kept, ...to.filter((link) => !presentIds.has(link.id) && isChanged(link))];
}

/**
 * The backend replaces the whole list, so the current one is fetched
 * first to keep links that a colleague has added.
 */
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
  if (merged.length > Math.max(links.length, MAX_QUICK_LINKS)) throw new Error(QUICK_LINKS_FULL_TEXT);
  return { ...request, quickLinks: merged };
}
