/**
 * A stand-in for Telegram: it answers the library's requests, refusals included, and tells what changes in the library's
 * order, over one world that tests can change.
 *
 *     const telegram = createTelegram({ world: generateWorld({ chats: 5000 }), signedIn: true });
 *     const client = telegram.port.createClient({ databaseDirectory, ... }); // ready at once, as after a restart
 *
 * Act as somebody else, and watch what the program makes of it:
 *
 *     const anna = telegram.as(world.contactIds[0]);
 *     const message = anna.send(annaId, 'Are you there?');
 *     anna.typing(annaId); anna.joins(groupId); anna.pins(groupId, message.id); anna.upgrades(basicGroupId);
 *
 * Make the way there unreliable, by the name of a request ("*" for any):
 *
 *     const release = telegram.hold('getChat');                             // requests wait until release()
 *     telegram.fail('addChatMember', { code: 429, message: 'Too Many Requests: retry after 5' });
 *     telegram.answer('getMe', async ({ proceed }) => ({ ...await proceed(), first_name: 'Somebody' }));
 *     telegram.sending.hold(); telegram.sending.fail(error); telegram.transfers.hold();
 *
 * `answerLate` has everything take as long as in reality.
 *
 * Or let Telegram itself be strict with the user: `restrictForSpam`, `delayOwnershipTransfers`.
 *
 * `requests/` holds the answers, one file a family of requests; `account/` what they read and change.
 */
import type { TelegramObject, TelegramParameters, TelegramPort } from '../../src/telegram/port';
import type { Link } from '../link';
import type { Account, Cargo } from './account';
import { plain } from './account/text';
import { type Acts, actsOf, type Id } from './acts';
import { keepCompany } from './company';
import { Device } from './device';
import { Refusal } from './refusal';
import { codeFor } from './requests/authorization';
import { servePort } from './served-port';
import type { Td } from './td';
import { type RecordedRequest, type ScriptedAnswer, Telegram, type TelegramOptions } from './telegram';
import { findTopic, type Written, writtenBy } from './written';

export type { Written } from './written';

export interface SandboxTelegram {
  /** For a program in this process. */
  port: TelegramPort;
  /** For another device of the user's: what it asks is not among `requests`. */
  otherDevices: TelegramPort;
  /** Serves a program in another process, which uses `createRemoteTelegramPort`. */
  serve(link: Link): void;
  /**
   * Signs the world's user in on the device that waits for it, as if the code on its screen had been scanned with the
   * user's phone. Settles when the device is in.
   */
  signIn(): Promise<void>;
  /** The code that Telegram sends to a phone number. */
  codeFor(phoneNumber: string): string;
  /** Makes every device know everybody and every chat, like one that has been used for a long time. */
  acquaintDevices(): void;
  /** Sends an update of the caller's own to every connected client. */
  emit(update: TelegramObject): void;
  /** The requests received so far, of one method or of all. */
  requests(method?: string): RecordedRequest[];
  /** The errors in the structure of requests so far: each was refused, though Telegram would ignore some. */
  shapeFaults(): string[];
  /** Waits until the method has been requested `count` times in total; once by default. */
  arrived(method: string, count?: number): Promise<void>;
  /**
   * Makes every request that the library cannot answer by itself, every message and every file take 0.15 to 0.6 s, each
   * its own time, until the returned function is called.
   */
  answerLate(seed: number): () => void;
  /** Replaces the answers to the method, all or the next `times`, until the returned function is called. */
  answer(method: string, answer: ScriptedAnswer, times?: number): () => void;
  /** Delays the method's requests to Telegram until the returned function is called. */
  hold(method: string): () => void;
  /** Refuses the method's next request, or the next `times`, until the returned function is called. */
  fail(method: string, error: ScriptedError, times?: number): () => void;
  /**
   * Restricts the user's account for spam, so that it can't add or write to new people, until the
   * returned function is called.
   */
  restrictForSpam(): () => void;
  /**
   * Makes the device's session, or the password, too new for an ownership transfer, for that many seconds.
   */
  delayOwnershipTransfers(tooNew: 'session' | 'password', seconds: number): void;
  /** Makes Telegram trim drafts as it trims messages, which is not documented, until the returned function is called. */
  trimDrafts(): () => void;
  /** Acts as another person; with the user's own id, as the user's phone. */
  as(userId: Id): Acts;
  /**
   * Makes the devices lose the chat's last message, as after a long sleep: messages until the returned
   * function is called get no update of their own.
   */
  loseSightOf(chatId: Id): () => void;
  /**
   * Stops all updates to the devices, as while the computer sleeps, until the returned function is called.
   * Their requests are still answered.
   */
  loseConnection(): () => void;
  /** Controls the sending of the user's messages. */
  sending: Road;
  /** Controls uploads and downloads of files. */
  transfers: Road;
  /** What the user has written or edited since the start of the sandbox, failed messages included, and all their drafts. */
  written(): Written[];
  /** The id of a forum's topic; null if there is none with that name. */
  findTopic(chatId: number, name: string): number | null;
  /** Calls the listener for every message that the user has sent, until the returned function is called. */
  onSent(listener: (message: Td.message) => void): () => void;
  /** Calls the listener for every private message to the bot, until the returned function is called. */
  onBotMessage(username: string, listener: (received: MessageToBot) => void): () => void;
  /**
   * Makes people read, type and answer when the user writes to them, until the returned function is called.
   */
  keepCompany(): () => void;
  /** Signs the program out from the user's phone. */
  endSessions(): void;
  /** Releases everything that is held. */
  close(): void;
}

export interface ScriptedError {
  code: number;
  message: string;
  /** The service notification with which Telegram explains an error 406, whose message must not be shown. */
  notice?: string;
}

export interface MessageToBot {
  message: Td.message;
  senderId: number;
  /** Answers as the bot. */
  reply(text: string): void;
}

/** A transfer that tests can delay or fail. */
export interface Road {
  hold(): () => void;
  fail(error: { code: number; message: string }, times?: number): () => void;
}

export function createTelegram(options: TelegramOptions): SandboxTelegram {
  const telegram = new Telegram(options);
  const { script } = telegram;
  const createDevice = (parameters: TelegramParameters, isProgram = true) => {
    for (const device of telegram.devices) {
      // the folder's previous client was killed: a running program would not open it twice
      if (device.parameters.databaseDirectory === parameters.databaseDirectory) device.drop();
    }
    const device = new Device(telegram, parameters, isProgram);
    telegram.devices.add(device);
    return device;
  };
  const emit = (update: Td.Update) => {
    for (const device of telegram.devices) device.tell(update);
  };
  const fail = (name: string, { code, message, notice }: ScriptedError, times = 1) =>
    script.add(name, times, () => {
      if (notice) {
        const content: Td.MessageContent = { _: 'messageText', text: plain(notice) };
        emit({ _: 'updateServiceNotification', type: message, content });
      }
      throw new Refusal(code, message);
    });
  const roadOf = (cargo: Cargo): Road => ({
    hold: () => script.hold(cargo),
    fail: (error, times) => fail(cargo, error, times),
  });
  return {
    port: { createClient: (parameters) => createDevice(parameters) },
    otherDevices: { createClient: (parameters) => createDevice(parameters, false) },
    serve: (link) => servePort(createDevice, link),
    signIn: () => signIn(telegram),
    codeFor,
    acquaintDevices() {
      for (const device of telegram.devices) device.memory.knowsEverything = true;
    },
    emit: (update) => emit(update as never),
    requests: (method) => script.named(method),
    shapeFaults: () => [...telegram.shapeFaults],
    arrived: (method, count = 1) => script.arrived(method, count),
    answerLate: (seed) => telegram.distance.far(seed, 150, 600),
    answer: (method, answer, times = Number.POSITIVE_INFINITY) => script.add(method, times, answer),
    hold: (method) => script.hold(method),
    fail,
    restrictForSpam() {
      const { membership } = telegram.userAccount;
      membership.isRestrictedForSpam = true;
      return () => {
        membership.isRestrictedForSpam = false;
      };
    },
    delayOwnershipTransfers(tooNew, seconds) {
      telegram.ownershipDelay = { tooNew, until: telegram.clock.now() + seconds * 1000 };
    },
    trimDrafts() {
      telegram.trimsDrafts = true;
      return () => {
        telegram.trimsDrafts = false;
      };
    },
    as: (userId) => actsOf(telegram.userAccount, userId),
    loseSightOf(id) {
      const { userAccount } = telegram;
      const chat = userAccount.chats.get(Number(id));
      userAccount.outOfSight.add(chat.id);
      userAccount.lastMessageChanged(chat);
      return () => {
        userAccount.outOfSight.delete(chat.id);
        userAccount.lastMessageChanged(chat);
      };
    },
    loseConnection() {
      const returns = [...telegram.devices].map((device) => device.loseConnection());
      return () => {
        for (const comeBack of returns) comeBack();
      };
    },
    sending: roadOf('message'),
    transfers: roadOf('file'),
    written: () => writtenBy(telegram.userAccount),
    findTopic: (chatId, name) => findTopic(telegram.userAccount, chatId, name),
    onSent(listener) {
      const { correspondents } = telegram.userAccount;
      correspondents.add(listener);
      return () => correspondents.delete(listener);
    },
    onBotMessage(username, listener) {
      const botId = telegram.index.userIdByName(username);
      const hear = (message: Td.message, from: Account) => {
        if (message.chat_id !== botId) return;
        listener({
          message,
          senderId: from.viewerId,
          reply: (text) => actsOf(from, botId).send(botId, text),
        });
      };
      telegram.correspondents.add(hear);
      return () => telegram.correspondents.delete(hear);
    },
    keepCompany: () => keepCompany(telegram.userAccount),
    endSessions() {
      for (const device of [...telegram.devices]) device.end({ forget: true });
    },
    close: () => script.releaseAll(),
  };
}

async function signIn(telegram: Telegram): Promise<void> {
  for (;;) {
    const devices = [...telegram.devices];
    const waiting = devices.find(({ authorization }) => authorization._ in statesOfSignIn);
    if (waiting) {
      waiting.signIn(telegram.userAccount.viewerId);
      return waiting.delivered();
    }
    const isReady = devices.every(({ authorization }) => authorization._ === 'authorizationStateReady');
    if (devices.length > 0 && isReady) {
      for (const device of devices) await device.delivered();
      return;
    }
    await telegram.progress.next();
  }
}

const statesOfSignIn = {
  authorizationStateWaitPhoneNumber: true,
  authorizationStateWaitCode: true,
  authorizationStateWaitPassword: true,
  authorizationStateWaitRegistration: true,
  authorizationStateWaitOtherDeviceConfirmation: true,
};
