/*
 * Runs the real `Draft` and `ComposerSender` through random orders of steps, and checks after each
 * step that no typed word is lost or doubled. `World` plays everything around them: the user, the
 * phone, the device's storage and Telegram. Requests from the page are queued in `answers` and
 * stay open until a step answers them, so other steps can come in between. Each order follows from
 * its seed, and a failure reports the seed with the steps taken so far.
 */
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { asPassedOn } from '../../../../sandbox/telegram/library';
import { createRandom, type Random } from '../../../../sandbox/world/random';
import { ManualClock } from '../../../shared/concurrency';
import type { MessagingSendRequest, MessagingSendResult } from '../../../shared/telegram-conversations';
import { isSameToTelegram } from '../../../shared/telegram-text';
import type { ComposerDraft } from '../../foundation/stores';
import { deferred, scriptBridge } from '../../foundation/testing';
import { ALL_SEND_RIGHTS, attachmentFromPath, plainFormattedText } from '../../telegram/content';
import { Draft } from './drafts/draft';
import {
  isAwaited,
  NO_TELEGRAM_DRAFT,
  needsSaving,
  refusedMessage,
  shownContent,
  shownEdit,
} from './drafts/draftMachine';
import { ComposerSender } from './sending';

/**
 * Shared by all worlds; each new `World` registers its own handlers for sending and editing.
 */
const bridge = scriptBridge();
/** Each has its own seed; `WRITING_ORDERS` runs more of them. */
const ORDERS = Number(process.env.WRITING_ORDERS ?? 200);
const STEPS = 50;
const ORDER_TIMEOUT_MS = 500;
/** Steps that nobody takes at the keyboard: they must not change what the editor shows to a writing user. */
const OUTSIDE_STEPS = new Set([
  'pause',
  'fileArrives',
  'answer',
  'sendOnPhone',
  'repeatOldDraft',
  'tellOfSaves',
]);

/** What is pasted brings characters with it that Telegram changes. */
const GAPS = [' ', ' ', '\t', '\n', '\r\n'];
/**
 * Half of the entries are empty, so many texts end in their word, and the others in a space, a
 * line break or an invisible directional character.
 */
const ENDINGS = ['', '', '', ' ', '\n', '\u202c'];

type Words = { text: string; replyTo: number | null };
type StoredDraft = Words & { date: number };
/**
 * A request that waits for its response. `give(true)` first changes what Telegram has and then
 * resolves the request; `give(false)` resolves it as refused and changes nothing.
 */
type Answer = { place: Place; kind: 'draft' | 'send' | 'edit'; give(isTaken: boolean): void };

/** A chat, or a forum's topic, whose draft Telegram does not keep. */
interface Place {
  /**
   * Serves as the chat id too, by which `send` and `edit` find the place again.
   */
  id: number;
  isTopic: boolean;
  /** The draft that Telegram has. */
  draft: StoredDraft | null;
  /** What Telegram has stored from here: the page hears of each late, and again in answers that are out of date. */
  saves: { untold: StoredDraft[]; told: StoredDraft[] };
  /**
   * By message id. What the page sends is kept as the JSON of its contents, what the phone sends
   * as plain text; a search for a word works in both.
   */
  messages: Map<number, string>;
  /** The page's state, which is lost when the page closes. */
  page: { draft: Draft; sender: ComposerSender; close(): void };
}

/** A user who writes in three places, on a device that may crash, while Telegram responds late or never. */
class World {
  /**
   * Starts far above 0, because `tell` gives 0 as the time when there is no draft.
   */
  readonly clock = new ManualClock(1e12);
  readonly places: Place[] = [];
  /** Every word that was typed and not discarded by the user. */
  readonly words = new Set<string>();
  /** What the user has replaced on the phone. */
  private readonly corrected = new Set<string>();
  readonly notices: string[] = [];
  /**
   * The device's storage by place, as JSON. It survives both `reload` and `killProgram`, so a new
   * page can start from it.
   */
  private readonly device = new Map<number, string>();
  /**
   * The result of each send by its request id. It outlives a reload but not the end of the
   * program.
   */
  private readonly commands = new Map<string, Promise<MessagingSendResult>>();
  /**
   * Oldest first, across all places, and answered in that order except by `takePhone`, which takes
   * out those of its own place.
   */
  private answers: Answer[] = [];
  private wordCount = 0;
  /**
   * Messages 1 and 2 exist from the start, so the first one sent gets the id 3.
   */
  private lastMessageId = 2;
  /**
   * Handed to each `Draft` as its `runId`. Only `killProgram` changes it, so after a reload a
   * draft finds the same run.
   */
  private run = 'run 0';
  /** Whether Telegram does so is not documented. */
  private readonly trimsDrafts: boolean;

  constructor(readonly random: Random) {
    this.trimsDrafts = random.chance(0.5);
    for (const id of [1, 2, 3]) {
      const messages = new Map([
        [1, 'first'],
        [2, 'second'],
      ]);
      const saves = { untold: [], told: [] };
      // The page is opened with the place it belongs to, so the place must exist first; the cast
      // covers the moment without a page.
      const place = { id, isTopic: id === 3, draft: null, saves, messages } as unknown as Place;
      place.page = this.open(place);
      this.places.push(place);
    }
    bridge.answer('messaging:send', (request) => this.send(request));
    bridge.answer('messaging:edit', ({ params }) => this.edit(params));
  }

  /**
   * The keys are what the test picks from and what its story lists. A step that doesn't fit the
   * moment, such as an arriving file when none is awaited, returns without doing anything.
   */
  readonly steps: Record<string, (place: Place) => void | Promise<void>> = {
    type: ({ page }) => {
      const { text } = shownContent(page.draft.state.getState());
      const gap = text && this.random.pick(GAPS);
      const content = plainFormattedText(text + gap + this.newWord() + this.random.pick(ENDINGS));
      page.draft.dispatch({ type: 'typed', content });
    },
    pause: () => this.clock.advance(this.random.pick([300, 1500])),
    // The user leaves and comes back at once. Showing the draft returns the function that ends
    // this showing, so `close` has to be replaced each time.
    leave: ({ page }) => {
      page.close();
      page.close = page.draft.show();
    },
    reply: ({ page }) =>
      page.draft.dispatch({ type: 'replied', reply: { messageId: this.random.pick([1, 2]) } }),
    // The path is made from a new word, so a lost file is noticed just like lost text.
    attach: ({ page }) => {
      const path = `/${this.newWord()}`;
      page.draft.dispatch({ type: 'filesAdded', files: [{ awaitedId: path, fileName: path }] });
    },
    fileArrives: ({ page }) => {
      const { files, outgoing } = page.draft.state.getState();
      // Files of messages on their way come before those still in the composer.
      const file = [...outgoing.flatMap((message) => message.files), ...files].find(isAwaited);
      if (!file) return;
      const { awaitedId } = file;
      page.draft.dispatch({ type: 'fileArrived', awaitedId, file: attachmentFromPath(awaitedId) });
    },
    startEdit: ({ page, messages }) => {
      const messageId = this.random.pick([1, 2]);
      // The message may have been deleted on the phone.
      if (!messages.has(messageId)) return;
      const content = plainFormattedText(messages.get(messageId)!);
      page.draft.dispatch({
        type: 'editStarted',
        edit: { messageId, original: content, content, caption: null },
      });
    },
    cancelEdit: ({ page, messages }) => {
      const edit = shownEdit(page.draft.state.getState());
      // An edit that is being saved can't be cancelled: its words may already be on their way into
      // the message.
      if (!edit || edit.savingOver) return;
      // Only what the edit added is given up; the words that the message itself holds must stay.
      this.forget(edit.content.text, messages.get(edit.messageId));
      page.draft.dispatch({ type: 'editCancelled', messageId: edit.messageId });
    },
    // Not awaited, since the sending may need a later `answer` step to finish, and waiting for it
    // here would stop the test.
    press: ({ page }) => void page.sender.sendMessage(),
    answer: () => this.answer(this.random.chance(0.7)),
    putBack: ({ page }) => {
      const refused = refusedMessage(page.draft.state.getState());
      if (refused) page.draft.dispatch({ type: 'returned', id: refused.id });
    },
    /** Sending from another device removes the draft there, whatever it says. */
    sendOnPhone: (place) => {
      if (place.isTopic) return;
      const { isAdopted, content } = place.page.draft.state.getState();
      if (isAdopted) this.forget(content.text); // deleted there before it was sent
      this.sendFromPhone(place, this.newWord());
    },
    // The phone adds a word to the draft it has and then sends or saves the whole, so the words
    // written here must not stay behind as a second copy.
    goOnOnPhone: (place) =>
      this.takePhone(place, (text) => {
        const longer = `${text} ${this.newWord()}`.trim();
        if (this.random.chance(0.5)) this.sendFromPhone(place, longer);
        else this.saveFromPhone(place, longer);
      }),
    /** What was left out there waits here, if it was written here: the user discards it. */
    shortenOnPhone: (place) =>
      this.takePhone(place, (text) => {
        const { draft } = place.page;
        // Read before the phone acts, as its news reaches the page at once and can change the
        // state.
        const { isAdopted } = draft.state.getState();
        // For "a b c", `last` is "c" and `others` is "b", "a", which is reversed again to give "a
        // b". A text without a space can't be shortened.
        const [last = '', ...others] = text.split(' ').reverse();
        if (others.length === 0) return;
        const shorter = others.reverse().join(' ');
        if (this.random.chance(0.5)) this.sendFromPhone(place, shorter);
        else this.saveFromPhone(place, shorter);
        // The full text may also wait here as a refused message. Confirming that message plays the
        // user who discards it, and only then may the left out part be forgotten.
        const old = refusedMessage(draft.state.getState());
        if (old && isSameToTelegram(old.content.text, text))
          draft.dispatch({ type: 'confirmed', id: old.id });
        else if (!isAdopted) return; // lost
        this.forget(last);
      }),
    correctOnPhone: (place) =>
      this.takePhone(place, (text) => {
        const word = [...this.words].find((other) => text.includes(other));
        if (!word) return;
        // `_abcdefgh7__` becomes `_-bcdefgh7__`, so the corrected text differs from the old one in
        // a single character. From now on the old word must be nowhere and the new one in exactly
        // one place.
        const corrected = word.replace(/[a-z]/, '-');
        this.words.delete(word);
        this.words.add(corrected);
        this.corrected.add(word);
        if (this.random.chance(0.5)) this.sendFromPhone(place, text.replace(word, corrected));
        else this.saveFromPhone(place, text.replace(word, corrected));
      }),
    editOnPhone: (place) => {
      const { page, messages } = place;
      const messageId = this.random.pick([1, 2]);
      const held = messages.get(messageId);
      if (held === undefined || this.isBusy(place)) return;
      // The phone's version takes over the text of an edit that is open here, so the message then
      // holds every word of that edit.
      const edit = page.draft.state.getState().edits.find((other) => other.messageId === messageId);
      const text = `${edit?.content.text ?? held} ${this.newWord()}`;
      messages.set(messageId, text);
      this.tellMessage(place, messageId);
    },
    deleteOnPhone: (place) => {
      const messageId = this.random.pick([1, 2]);
      if (this.isBusy(place)) return;
      // Only the message's own words are given up. What an edit here has added is still expected
      // to be found somewhere.
      this.forget(place.messages.get(messageId) ?? '');
      place.messages.delete(messageId);
      this.tellMessage(place, messageId);
    },
    /** An update that was overtaken by what was typed since. */
    repeatOldDraft: (place) => {
      if (place.isTopic || this.answers.some((answer) => answer.place === place)) return;
      // Dated a second before the last change here, so the page has to ignore it. If it were
      // adopted, the words in the composer would be missing.
      const date = place.page.draft.state.getState().changedAt - 1000;
      this.tell(place, { text: 'something old', replyTo: null, date });
    },
    tellOfSaves: (place) => {
      const { untold, told } = place.saves;
      // Untold saves are told in the order they were made. Only when none is left is an earlier
      // one repeated, which may be out of date by then.
      const draft = untold.shift() ?? (told.length > 0 ? this.random.pick(told) : null);
      if (!draft) return;
      told.push(draft);
      this.tell(place, draft);
    },
    /** The other device writes later than this one, and only while no request is running. */
    writeOnPhone: async (place) => {
      if (place.isTopic || this.isBusy(place)) return;
      // Makes the phone's draft later than anything written here. The page may start to save
      // during this time, hence the second check for a running request.
      await this.clock.advance(100);
      if (this.isBusy(place)) return;
      const { isAdopted, content } = place.page.draft.state.getState();
      if (isAdopted) this.forget(content.text); // deleted there, where it was written
      this.saveFromPhone(place, this.newWord());
    },
    reload: () => {
      // The main process continues, but nobody waits for the response to an edit any more.
      this.answers = this.answers.filter(({ kind }) => kind === 'send');
      this.startPage();
    },
    // Forgets open requests and the results of earlier ones, as both live in the program. What
    // Telegram has accepted and what the device has stored remain.
    killProgram: () => {
      this.answers = [];
      this.commands.clear();
      this.run = `run ${this.wordCount}`;
      this.startPage();
    },
  };

  private isBusy(place: Place): boolean {
    return this.answers.some((answer) => answer.place === place);
  }

  /** Nobody goes on with a text on the phone before it is there. */
  private async takePhone(place: Place, write: (text: string) => void): Promise<void> {
    if (place.isTopic) return;
    // Accepts all requests of this place and lets time pass until the page has nothing left to
    // save. Several rounds can be needed, because saving may start only after a delay.
    while (this.isBusy(place) || needsSaving(place.page.draft.state.getState())) {
      const answered = this.answers.filter((answer) => answer.place === place);
      this.answers = this.answers.filter((answer) => answer.place !== place);
      for (const { give } of answered) give(true);
      await this.clock.advance(1000);
      // Lets the callbacks of the promises just resolved run before the state is read again.
      await new Promise(setImmediate);
    }
    // The phone's draft then has a later date than the last save from here.
    await this.clock.advance(100);
    write(place.draft?.text ?? '');
  }

  private saveFromPhone(place: Place, text: string): void {
    place.draft = { text, replyTo: null, date: this.clock.now() };
    this.tellDraft(place);
  }

  private sendFromPhone(place: Place, text: string): void {
    place.messages.set(++this.lastMessageId, text);
    place.draft = null;
    const news = [
      () => this.tellDraft(place),
      () => place.page.draft.dispatch({ type: 'sentElsewhere', text }),
    ];
    // The removed draft and the sent message are two separate pieces of news, and the page must
    // cope with either coming first.
    if (this.random.chance(0.5)) news.reverse();
    for (const tell of news) tell();
  }

  private tellMessage({ page: { draft }, messages }: Place, messageId: number): void {
    const text = messages.get(messageId);
    // Null tells that the message was deleted.
    const content = text === undefined ? null : plainFormattedText(text);
    draft.dispatch({ type: 'messageChanged', messageId, content, isOnScreen: draft.isOnScreen });
  }

  /** Every place where words can be, with its content. */
  private contents(): Array<{ where: string; text: string; original?: string }> {
    // Telegram's copy of the draft and the device's record are not among these, so a word that is
    // only there counts as lost. Words consist of letters, digits, underscores and hyphens, which
    // JSON leaves as they are.
    return this.places.flatMap(({ id, page, messages }) => {
      const { content, files, outgoing, edits } = page.draft.state.getState();
      return [
        { where: `composer of ${id}`, text: JSON.stringify([content, files]) },
        ...[...messages].map(([messageId, text]) => ({ where: `message ${messageId} of ${id}`, text })),
        ...outgoing.map((message) => ({
          where: `on its way in ${id}`,
          text: JSON.stringify([message.content, message.files]),
        })),
        ...edits.map((edit) => ({
          where: `edit in ${id}`,
          text: edit.content.text,
          original: messages.get(edit.messageId),
        })),
      ];
    });
  }

  /**
   * The first word that is lost or duplicated, or stays though it was corrected. A word of a message being edited is only in
   * that message.
   */
  findMisplaced(): string | null {
    const contents = this.contents();
    for (const word of this.words) {
      const places = contents.filter(
        ({ text, original }) => text.includes(word) && !original?.includes(word),
      );
      if (places.length !== 1) return `${word} is in [${places.map(({ where }) => where)}]`;
    }
    // A word can be corrected more than once; each of its former spellings stays in this set.
    for (const word of this.corrected) {
      const old = contents.find(({ text }) => text.includes(word));
      if (old) return `${word} was corrected, but is still in ${old.where}`;
    }
    return null;
  }

  /** Whether drafts are saved again and again though nobody writes any more. */
  async isSavingOn(): Promise<boolean> {
    // The first minute and the answers after it finish what was still due. A request that is open
    // after the second minute was made without anybody writing.
    await this.clock.advance(60_000);
    await this.settle();
    await this.clock.advance(60_000);
    return this.answers.length > 0;
  }

  /** Waits until every request has its response and nothing is pending. */
  async settle(): Promise<void> {
    let idleRounds = 0;
    // One idle round isn't enough: time passes at its end, and a timer may then start another
    // request. Two in a row show that nothing followed.
    while (idleRounds < 2) {
      // An awaited file shows by its `awaitedId` key in the JSON. The capital letter keeps the
      // search from matching a typed word, as those have only small letters.
      const isIdle =
        this.answers.length === 0 && !this.contents().some(({ text }) => text.includes('awaitedId'));
      idleRounds = isIdle ? idleRounds + 1 : 0;
      for (const place of this.places) void this.steps.fileArrives!(place);
      this.answer(true);
      await this.clock.advance(1000);
      await new Promise(setImmediate);
    }
  }

  /** Unlike the others: a text that resembles another one may be a correction of it. */
  private newWord(): string {
    const letters = Array.from({ length: 8 }, () => this.random.pick([...'abcdefghijklmnopqrstuvwxyz']));
    // The count makes each word unique, and the underscores keep it from being found within
    // another: `_abcdefgh1__` is not part of `_abcdefgh12__`.
    const word = `_${letters.join('')}${++this.wordCount}__`;
    this.words.add(word);
    return word;
  }

  /**
   * Stops expecting the words in `text`, except those that are also in `kept`.
   */
  private forget(text: string, kept = ''): void {
    for (const word of this.words) if (text.includes(word) && !kept.includes(word)) this.words.delete(word);
  }

  private open(place: Place): Place['page'] {
    const { clock, device } = this;
    // Going through JSON gives each page its own copy, so no object of a closed page lives on in
    // the next one.
    const storage = {
      runId: this.run,
      readLocal: () => JSON.parse(device.get(place.id) ?? 'null') as ComposerDraft | undefined,
      writeLocal: (record: object | null) =>
        void (record
          ? device.set(place.id, JSON.stringify({ ...record, updatedAt: clock.now() }))
          : device.delete(place.id)),
    };
    const saveRemote: NonNullable<ConstructorParameters<typeof Draft>[0]['saveRemote']> = ({
      content,
      reply,
    }) => {
      const { promise, resolve } = deferred<boolean>();
      const passedOn = asPassedOn(content.text);
      // In about half of the worlds spaces at the ends are removed too, so the page must recognise
      // its own draft in either form.
      const text = this.trimsDrafts ? passedOn.trim() : passedOn;
      const give = (isTaken: boolean) => {
        if (isTaken) {
          // The date is that of the acceptance, not of the request, and an empty text removes the
          // draft.
          place.draft = text ? { text, replyTo: reply?.messageId ?? null, date: clock.now() } : null;
          // About half of the saved drafts are told later, by `tellOfSaves` or ahead of the next
          // news. The rest are told now, before the request itself is resolved.
          if (place.draft && this.random.chance(0.5)) place.saves.untold.push(place.draft);
          else this.tellDraft(place);
        }
        resolve(isTaken);
      };
      this.answers.push({ place, kind: 'draft', give });
      return promise;
    };
    // Without `saveRemote`, a topic's draft is kept on the device alone.
    const draft = new Draft(place.isTopic ? storage : { ...storage, saveRemote }, clock);
    const sender = new ComposerSender(
      draft,
      () => ({
        target: { chatId: place.id },
        isTopicDraft: place.isTopic,
        attachedFiles: draft.state.getState().files,
        captionLimit: 1024,
        rights: ALL_SEND_RIGHTS,
        canSendPolls: true,
        slowModeCountdown: 0,
        report: (message) => void this.notices.push(message),
        onSent() {},
      }),
      { chatId: place.id },
    );
    return { draft, sender, close: draft.show() };
  }

  private startPage(): void {
    for (const place of this.places) {
      const { draft } = place.page;
      const { files, outgoing } = draft.state.getState();
      // A file that hasn't arrived is not expected to outlive its page, so its word is given up;
      // `slice(1)` removes the slash before it. This must be read from the old state, before the
      // new page opens.
      for (const file of [...files, ...outgoing.flatMap((message) => message.files)])
        if (isAwaited(file)) this.words.delete(file.fileName.slice(1));
      draft.dispose();
      place.saves.told = []; // answers don't outlive the page that has asked
      place.page = this.open(place);
      this.tellDraft(place);
      place.page.sender.resume();
    }
  }

  /** Tells of the draft that Telegram has, after those that came before it. */
  private tellDraft(place: Place): void {
    // `splice(0)` empties the list while handing over its drafts, so none of them is told again as
    // untold.
    for (const draft of place.saves.untold.splice(0)) this.tell(place, draft);
    this.tell(place, place.draft);
  }

  private tell({ page }: Place, draft: StoredDraft | null): void {
    const heard = draft && {
      content: plainFormattedText(draft.text),
      reply: draft.replyTo ? { messageId: draft.replyTo } : null,
      date: draft.date,
    };
    page.draft.dispatch({ type: 'heard', draft: heard ?? NO_TELEGRAM_DRAFT, writtenAt: draft?.date ?? 0 });
  }

  /** Telegram accepts or refuses the oldest request. */
  private answer(isTaken: boolean): void {
    this.answers.shift()?.give(isTaken);
  }

  private send({ requestId, params, preserveDraft }: MessagingSendRequest): Promise<MessagingSendResult> {
    // A request repeated under the same id, as after a reload, gets the first one's promise.
    // Otherwise the message would be there twice.
    const known = this.commands.get(requestId);
    if (known) return known;
    const place = this.places.find(({ id }) => id === params.chat_id)!;
    const { promise, resolve } = deferred<MessagingSendResult>();
    this.commands.set(requestId, promise);
    // Compared by identity when the message is accepted: a draft saved in the meantime is another
    // object and must not be removed with the message.
    const draftBefore = place.draft;
    const give = (isTaken: boolean) => {
      if (isTaken) {
        const contents = params.input_message_contents ?? params.input_message_content;
        place.messages.set(++this.lastMessageId, JSON.stringify(contents));
        if (!preserveDraft && place.draft === draftBefore) {
          place.draft = null;
          this.tellDraft(place);
        }
      }
      const result = isTaken ? ({ _: 'message' } as Td.message) : { error: 'REFUSED' };
      resolve({ result, draftCleanupError: null } as MessagingSendResult);
    };
    this.answers.push({ place, kind: 'send', give });
    return promise;
  }

  private edit(params: Record<string, unknown>): Promise<MessagingSendResult> {
    const place = this.places.find(({ id }) => id === params.chat_id)!;
    const { promise, resolve } = deferred<MessagingSendResult>();
    const { text } = params.input_message_content as Td.inputMessageText;
    const give = (isTaken: boolean) => {
      if (isTaken) {
        // The message holds the text as Telegram changes it and without spaces at its ends, so it
        // can differ from what was typed in the edit.
        place.messages.set(Number(params.message_id), asPassedOn(text.text).trim());
        // The changed message reaches the page before the response to the edit does.
        this.tellMessage(place, Number(params.message_id));
      }
      const result = isTaken ? { _: 'message' } : { error: 'REFUSED' };
      resolve({ result, draftCleanupError: null } as MessagingSendResult);
    };
    this.answers.push({ place, kind: 'edit', give });
    return promise;
  }
}

it(
  'keeps every word in exactly one place, as it was typed, whatever happens in whatever order',
  async () => {
    for (let seed = 1; seed <= ORDERS; seed++) {
      const world = new World(createRandom(seed));
      const { random } = world;
      const names = Object.keys(world.steps);
      const story: string[] = [];
      // What the editor showed after the last typing in a place. While only outside steps follow
      // there, the same text must still be shown, down to its white space.
      const typed = new Map<Place, string>();
      const shownIn = ({ page }: Place) => shownContent(page.draft.state.getState()).text;
      const check = () => {
        const disturbed = [...typed].find(([place, text]) => shownIn(place) !== text);
        const misplaced = disturbed
          ? `“${disturbed[1]}” became “${shownIn(disturbed[0])}” in ${disturbed[0].id}`
          : world.findMisplaced();
        if (misplaced) expect.fail(`Seed ${seed}: ${misplaced} after\n${story.join('\n')}`);
      };
      for (let step = 0; step < STEPS; step++) {
        // Mostly writing, so that there is something that can be lost.
        const name = random.chance(0.4) ? random.pick(['type', 'press', 'answer']) : random.pick(names);
        const place = random.pick(world.places);
        story.push(`${name} in ${place.id}`);
        await world.steps[name]!(place);
        // Sends and answers continue in promise callbacks, which must have run before the words
        // are counted.
        await new Promise(setImmediate);
        // A new page may show something else in any place, so all expectations end. Typing sets a
        // new one, and any other step of the user ends that of its own place.
        if (['reload', 'killProgram'].includes(name)) typed.clear();
        else if (name === 'type') typed.set(place, shownIn(place));
        else if (!OUTSIDE_STEPS.has(name)) typed.delete(place);
        check();
      }
      story.push('settle');
      // From here on every request is accepted, so whatever is still missing afterwards was lost
      // by the page and not delayed.
      await world.settle();
      check();
      if (await world.isSavingOn()) expect.fail(`Seed ${seed}: saves on and on after\n${story.join('\n')}`);
      // Refused messages wait for the user.
      while (world.places.some(({ page }) => refusedMessage(page.draft.state.getState())))
        for (const place of world.places) await world.steps.putBack!(place);
      // Accepted messages have left the queue and refused ones are back in the composer, so
      // nothing may remain on its way.
      for (const { page, id } of world.places)
        expect(page.draft.state.getState().outgoing, `Seed ${seed}, place ${id}`).toEqual([]);
    }
  },
  ORDERS * ORDER_TIMEOUT_MS,
);
