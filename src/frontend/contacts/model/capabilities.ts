import {
  type ContactCapabilities,
  type ContactRecord,
  defaultContactCapabilities,
} from '../../../shared/contact-records';
import { usePageOnline } from '../../foundation/kit';

const NO_CONTACT_CAPABILITIES = defaultContactCapabilities;

export interface ContactCapabilityState extends ContactCapabilities {
  freshness: ContactRecord['capabilityFreshness'];
  refreshing: boolean;
  missing: boolean;
  /** Nothing can be changed now: the page is offline, or the capabilities may be outdated. */
  offline: boolean;
}

export function getContactCapabilities(
  contact: ContactRecord | null,
  online: boolean,
): ContactCapabilityState {
  const freshness = contact?.capabilityFreshness ?? 'missing';
  const missing = freshness === 'missing';
  return {
    ...NO_CONTACT_CAPABILITIES,
    ...(missing ? undefined : contact?.viewerCapabilities),
    freshness,
    refreshing: freshness === 'refreshing',
    missing,
    offline: !online || freshness !== 'fresh',
  };
}

export function useContactCapabilities(contact: ContactRecord | null): ContactCapabilityState {
  return getContactCapabilities(contact, usePageOnline());
}

/** The tooltip of a disabled action. */
export function disabledReason(
  capabilities: ContactCapabilityState,
  offlineText: string,
): string | undefined {
  if (capabilities.refreshing) return 'Contact permissions are refreshing';
  return capabilities.offline ? offlineText : undefined;
}
