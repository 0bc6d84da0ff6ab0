import { errorMessage } from '../../shared/error-text';
import type { Td } from '../../telegram/mirror';

/** The chat that represents a Telegram chat in a workspace. */
export interface SupergroupResolution {
  originalChatId: string;
  canonicalChatId: string;
  /** "basic" for a basic group that this user cannot upgrade. */
  chatType: 'supergroup' | 'basic';
  /** Only for a basic group. */
  basicGroupId?: string;
  /** This resolution has upgraded the basic group itself. */
  upgraded: boolean;
  /** The basic group had been upgraded before. */
  followedExistingUpgrade: boolean;
}

type ResolutionErrorCode =
  'unsupported_chat_type' | 'channel_not_supported' | 'upgrade_alias_missing' | 'chat_inaccessible';

export class ManagedSupergroupResolutionError extends Error {
  constructor(
    readonly code: ResolutionErrorCode,
    message: string,
    cause?: unknown,
  ) {
    super(message, cause === undefined ? undefined : { cause });
    this.name = 'ManagedSupergroupResolutionError';
  }
}

export const tdlibErrorText = (error: unknown): string =>
  (error ? errorMessage(error) : '') || 'Unknown TDLib error';

/** The resolution to a chat, which must be a supergroup and no channel. */
export function supergroupResolution(
  originalChatId: string,
  chat: Td.chat,
  way: 'asked' | 'upgraded' | 'followed',
): SupergroupResolution {
  if (chat.type._ !== 'chatTypeSupergroup') {
    throw new ManagedSupergroupResolutionError(
      'unsupported_chat_type',
      'The replacement is not a Telegram supergroup.',
    );
  }
  if (chat.type.is_channel) {
    throw new ManagedSupergroupResolutionError(
      'channel_not_supported',
      "Telegram channels can't be onboarded as managed workspace chats.",
    );
  }
  return {
    originalChatId,
    canonicalChatId: String(chat.id),
    chatType: 'supergroup',
    upgraded: way === 'upgraded',
    followedExistingUpgrade: way === 'followed',
  };
}

/** The resolution of a basic group that stays one. */
export function basicResolution(chatId: string, basicGroupId: string): SupergroupResolution {
  return {
    originalChatId: chatId,
    canonicalChatId: chatId,
    chatType: 'basic',
    basicGroupId,
    upgraded: false,
    followedExistingUpgrade: false,
  };
}
