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

/** The props of a control that changes something: while nothing can be changed, it is disabled and says why. */
export function permissionLock(
  { offline, refreshing }: ContactCapabilityState,
  offlineText = 'Reconnect to use this action',
): { disabled: boolean; title?: string } {
  if (!offline) return { disabled: false };
  return { disabled: true, title: refreshing ? 'Contact permissions are refreshing' : offlineText };
}
