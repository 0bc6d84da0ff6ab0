/*
 * Joins the handlers of all request families into one table and sends each request to the handler
 * named by its `_` field. A new family has to be added to the table before its requests are known.
 */
import type { TelegramObject } from '../../../src/telegram/port';
import type { Device } from '../device';
import { invalid } from '../refusal';
import { accountSettingRequests } from './account-settings';
import { authorizationRequests } from './authorization';
import { botRequests } from './bots';
import { chatListRequests } from './chat-lists';
import { chatRequests } from './chats';
import { fileRequests } from './files';
import { folderRequests } from './folders';
import { groupSettingRequests } from './group-settings';
import { groupRequests } from './groups';
import type { Handlers } from './handlers';
import { inviteLinkRequests } from './invite-links';
import { memberRequests } from './members';
import { messageRequests } from './messages';
import { notificationRequests } from './notifications';
import { optionRequests } from './options';
import { profileRequests } from './profile';
import { reactionRequests } from './reactions';
import { searchRequests } from './search';
import { sendingRequests } from './sending';
import { sessionRequests } from './sessions';
import { stickerRequests } from './stickers';
import { topicRequests } from './topics';
import { userRequests } from './users';

/**
 * If two families define the same method, the one spread later wins without an error. A Map finds
 * just the names put into it, whereas a plain object would also find inherited ones such as
 * "toString". The `never` parameter lets handlers with different request types share one table.
 */
const handlers = new Map<string, (request: never, device: Device) => unknown>(
  Object.entries({
    ...authorizationRequests,
    ...optionRequests,
    ...chatListRequests,
    ...folderRequests,
    ...chatRequests,
    ...messageRequests,
    ...sendingRequests,
    ...searchRequests,
    ...topicRequests,
    ...memberRequests,
    ...inviteLinkRequests,
    ...notificationRequests,
    ...reactionRequests,
    ...botRequests,
    ...userRequests,
    ...profileRequests,
    ...groupRequests,
    ...fileRequests,
    ...stickerRequests,
    ...sessionRequests,
    ...groupSettingRequests,
    ...accountSettingRequests,
  } satisfies Handlers),
);

export function answerRequest(request: TelegramObject, device: Device): unknown {
  const handle = handlers.get(request._);
  if (!handle) throw invalid(`The sandbox does not know ${request._}`);
  // The cast switches off type checking, and no fields are checked at run time, which is why
  // handlers give defaults for missing ones. A handler may return a promise; it is passed on, not
  // awaited.
  return handle(request as never, device);
}
