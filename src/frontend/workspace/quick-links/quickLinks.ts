/*
 * Converts quick links between their stored form and one whose texts are never null, and saves
 * changes to them. fromStored drops icons that it can't use and toStored writes a missing icon as
 * null, so a dropped icon is lost from the stored link once that link is saved. changeQuickLink
 * starts from the list of the selected workspace, sends the new list, and records an event after
 * the answer.
 */
import type { QuickLink as StoredQuickLink } from '../../../shared/workspace-records';
import { fullName } from '../../foundation/format';
import {
  guardSession,
  type QuickLinkEvent,
  quickLinkHostname,
  quickLinkLabel,
  useQuickLinksStore,
  useSelectedWorkspaceStore,
  useUserStore,
} from '../../foundation/stores';
import { workspaceClient } from '../../workspace-kit/client';

const ICON_TYPES = ['emoji', 'image', 'favicon'] as const;
const PNG_DATA_ADDRESS = /^data:image\/png;base64,[a-z\d+/]+=*$/i;

export interface LinkIcon {
  type: (typeof ICON_TYPES)[number];
  /** The emoji, a PNG data URL, or the site's host name. */
  value: string;
}

export interface QuickLinkValues {
  displayText: string;
  url: string;
  description: string;
  icon: LinkIcon | null;
}

export interface QuickLink extends QuickLinkValues {
  id: string;
}

/**
 * Stored links come from other members. Only PNG data URLs are kept as images: others could call a server.
 */
export function fromStored({
  id,
  displayText,
  url,
  description,
  iconType,
  iconValue,
}: StoredQuickLink): QuickLink {
  const type = ICON_TYPES.find((known) => known === iconType);
  // An image value must match the PNG pattern from start to end; an emoji or a host name only has
  // to be non-empty.
  const isUsable = type && iconValue && (type !== 'image' || PNG_DATA_ADDRESS.test(iconValue));
  return {
    id,
    url,
    displayText: displayText ?? '',
    description: description ?? '',
    icon: isUsable ? { type, value: iconValue } : null,
  };
}

function toStored({ id, displayText, url, description, icon }: QuickLink): StoredQuickLink {
  return {
    id,
    displayText,
    url,
    description: description || null,
    iconType: icon?.type ?? null,
    iconValue: icon?.value ?? null,
  };
}

export function faviconIconForUrl(url: string | null): LinkIcon | null {
  const host = url && quickLinkHostname(url);
  return host ? { type: 'favicon', value: host } : null;
}

/** Saves one change to the list, and keeps what colleagues have changed meanwhile. */
export async function changeQuickLink(
  orgId: string,
  op: QuickLinkEvent['op'],
  link: QuickLink,
): Promise<void> {
  const { organization } = useSelectedWorkspaceStore.getState();
  if (organization?.id !== orgId) throw new Error('Another workspace is selected');
  const stored = organization.quickLinks;
  if (!stored) throw new Error("The workspace's links are not known yet");
  const index = stored.findIndex(({ id }) => id === link.id);
  // An index of -1 becomes the end of the list, where there is nothing to remove. With [a, b],
  // editing b replaces position 1, while adding c starts at 2 and gives [a, b, c].
  const quickLinks = stored.toSpliced(
    index < 0 ? stored.length : index,
    1,
    ...(op === 'deleted' ? [] : [toStored(link)]),
  );

  // Taken before the request, so that an answer arriving after the session has ended records no
  // event.
  const inSession = guardSession();
  await workspaceClient.updateOrganization({ organizationId: orgId, quickLinks, knownQuickLinks: stored });
  if (!inSession()) return;
  const { user } = useUserStore.getState();
  const actorName = fullName(user);
  useQuickLinksStore.getState().recordEvent(orgId, op, quickLinkLabel(link), actorName);
}
