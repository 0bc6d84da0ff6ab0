// The option that keeps the content of a private chat from being forwarded, saved and copied.
import type * as Td from 'tdlib-types';

type DisableSharingStep = { kind: 'toggle'; isProtected: boolean } | { kind: 'premiumPrompt' };

export function isDisableSharingAvailable(
  chatType: Td.ChatType['_'] | null | undefined,
  isBot: boolean,
  isSelf: boolean,
): boolean {
  return chatType === 'chatTypePrivate' && !isBot && !isSelf;
}

/** The effect of choosing the option. Anyone may turn the protection off; turning it on requires Premium. */
export function disableSharingStep(isProtected: boolean, isPremium: boolean): DisableSharingStep {
  return isProtected || isPremium ? { kind: 'toggle', isProtected: !isProtected } : { kind: 'premiumPrompt' };
}

export function disableSharingLabel(isProtected: boolean): string {
  return isProtected ? 'Enable Sharing' : 'Disable Sharing';
}
