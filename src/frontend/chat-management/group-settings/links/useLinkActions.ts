/*
 * Gives a settings page its copy and revoke handlers, with toasts or failure reports for the
 * outcome. The revoked links are state of the calling page, so two pages do not share them.
 */
import { useContext, useState } from 'react';
import { ToastContext } from '../../../foundation/ui';
import { useFailureReport } from '../../../telegram/content';
import { invokeRevokeChatInviteLink } from '../../../telegram/data';
import type { SettingsViewProps } from '../frame/settingsView';

export interface LinkActions {
  copy(link: string): void;
  revoke(link: string): void;
  /** The links revoked here, which the group's records may still contain for a moment. */
  revoked: readonly string[];
}

export function useLinkActions({ group }: SettingsViewProps): LinkActions {
  const report = useFailureReport();
  const toasts = useContext(ToastContext);
  const [revoked, setRevoked] = useState<readonly string[]>([]);
  return {
    revoked,
    copy(link) {
      navigator.clipboard
        .writeText(link)
        .then(
          () => toasts?.show({ variant: 'success', title: 'Link copied' }),
          report('Failed to copy link:', "Couldn't copy the link"),
        );
    },
    revoke(link) {
      invokeRevokeChatInviteLink(group.chat.id, link).then(
        () => {
          // Recorded after Telegram accepts, so a link whose revocation failed stays visible. The
          // updater form keeps both entries when two revocations finish close together.
          setRevoked((links) => [...links, link]);
          group.refresh(); // Telegram replaces a revoked primary link
        },
        report('[EditGroup] revokeChatInviteLink error:', "Couldn't revoke the link"),
      );
    },
  };
}
