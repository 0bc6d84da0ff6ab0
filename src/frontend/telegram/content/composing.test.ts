/*
 * Checks the composing helpers through the folder's index, as other code would import them. The
 * cases cover typed markers, attachments, send rights, refusals and mention search. Most inputs
 * are chosen at a border, such as the eleventh file of an album or a caption that was just edited.
 * Expected rights start from a constant with everything refused and switch on what should be
 * allowed.
 */
import type * as Td from 'tdlib-types';
import { describe, expect, it } from 'vitest';
import { fileKindFromPath } from '../../../shared/attachment-kinds';
import {
  ALL_SEND_RIGHTS,
  attachmentFromPath,
  attachmentInputContent,
  attachmentsLabel,
  blockedKindsMessage,
  describeSendError,
  effectiveSendRights,
  filterMentionCandidates,
  groupComposerAttachmentsIntoAlbums,
  NO_SEND_RIGHTS,
  parseComposerMarkdown,
  pollCreationCapability,
  slowModeDelayExpiresIn,
  splitAttachmentsBySendRights,
} from '.';
import { entity, formatted } from './testing';

describe('typed markers', () => {
  // Offsets count UTF-16 units. The emoji takes two and the space one, so "bold" starts at 3.
  // Markers inside a bold range stay literal, and a code block drops the line breaks next to its
  // fences.
  it.each([
    ['😀 **bold**', formatted('😀 bold', entity('Bold', 3, 4))],
    ['**__both__**', formatted('__both__', entity('Bold', 0, 8))],
    [
      '~~a~~||b||++c++',
      formatted('abc', entity('Strikethrough', 0, 1), entity('Spoiler', 1, 1), entity('Underline', 2, 1)),
    ],
    ['```\na\n`b`\n```!', formatted('a\n`b`!', entity('Pre', 0, 5))],
    [
      'see [it](https://a.example/x)',
      formatted('see it', entity('TextUrl', 4, 2, { url: 'https://a.example/x' })),
    ],
  ])('become entities in %j', (raw, expected) => {
    expect(parseComposerMarkdown(raw)).toEqual(expected);
  });

  // In turn: markers with nothing between them, code that runs over a line break, a link with a
  // script scheme, and a marker that is not closed. None may lose a character.
  it.each(['****', '`a\nb`', '[run](javascript:alert)', '2 ** 3'])('stay as typed in %j', (raw) => {
    expect(parseComposerMarkdown(raw)).toEqual(formatted(raw));
  });
});

describe('attachments', () => {
  const files = (...names: string[]) => names.map(attachmentFromPath);

  it('are told apart by the last extension of the last path component', () => {
    // The first path has backslashes, a dot in its folder and an upper-case extension. In the
    // third the dot belongs to the folder, so the file itself has no extension and counts as a
    // document.
    const paths = ['C:\\a.mp4\\B.JPG', '/x/a.tar.gif', '/x.png/notes', '/x/a.opus'];
    expect(paths.map(fileKindFromPath)).toEqual(['photo', 'animation', 'document', 'audio']);
  });

  it('leave in albums of their own kinds, ten at most, and animations last and alone', () => {
    const photos = Array.from({ length: 10 }, (_, index) => `${index}.png`);
    const batches = groupComposerAttachmentsIntoAlbums(
      files('a.gif', 'a.pdf', 'v.mp4', ...photos, 'b.gif', 'a.mp3', 'b.pdf'),
    );
    // One video and ten photos make eleven files for the shared album. Ten go out together with
    // the video first, as it was picked first, and "9.png" is left as a single file.
    expect(
      batches.map((batch) =>
        batch.kind === 'single' ? batch.file.path : batch.files.map(({ path }) => path),
      ),
    ).toEqual([['v.mp4', ...photos.slice(0, 9)], '9.png', 'a.mp3', ['a.pdf', 'b.pdf'], 'a.gif', 'b.gif']);
  });

  // The first call passes a plain caption equal to the formatted text, so the italics survive. The
  // second changes only the plain caption, so the stale entities must give way to the newly parsed
  // bold.
  it('keep their formatted caption only until the caption is changed', () => {
    const formattedCaption = formatted('hi', entity('Italic', 0, 2));
    const attachment = { ...attachmentFromPath('/a.pdf'), caption: 'hi', formattedCaption };
    expect(attachmentInputContent(attachment)).toEqual({
      _: 'inputMessageDocument',
      document: { _: 'inputFileLocal', path: '/a.pdf' },
      thumbnail: null,
      disable_content_type_detection: false,
      caption: formattedCaption,
    });
    expect(attachmentInputContent({ ...attachment, caption: '**ho**' })).toMatchObject({
      caption: formatted('ho', entity('Bold', 0, 2)),
    });
  });

  it('are named by their kinds, also when those are refused', () => {
    // The four lists stand for nothing, one file, several of one kind, and mixed kinds.
    const labels = [[], ['a.gif'], ['a.png', 'b.png'], ['a.png', 'b.mp4']].map((names) =>
      attachmentsLabel(files(...names)),
    );
    expect(labels).toEqual(['', 'GIF', '2 photos', '2 attachments']);
    // A voice note has the file type audio here, which shows that the voice decides the label and
    // that the two do not count as one kind.
    const voice = { fileType: 'audio', voice: { duration: 1, waveform: '' } } as const;
    expect(attachmentsLabel([voice])).toBe('Voice message');
    expect(attachmentsLabel([voice, { fileType: 'audio' }])).toBe('2 attachments');

    const { allowed, blocked } = splitAttachmentsBySendRights(
      files('a.gif', 'b.png', 'c.mp3', 'd.gif', 'e.txt'),
      { ...NO_SEND_RIGHTS, canSendPhotos: true },
    );
    // Just the photo passes. The blocked list holds two GIFs, yet the message names them once.
    expect(allowed).toEqual(files('b.png'));
    expect(blockedKindsMessage(blocked.map(({ fileType }) => fileType))).toBe(
      "Sending GIFs, audio files and files isn't allowed in this group.",
    );
  });
});

describe('send rights', () => {
  // The supergroup is a channel, which the poll test below relies on for its forced anonymity.
  const group = {
    type: { _: 'chatTypeSupergroup', supergroup_id: 1, is_channel: true } as Td.ChatType,
    permissions: { can_send_basic_messages: true, can_send_photos: true },
  };
  // What the group's own permissions allow; those it does not mention count as refused.
  const ofMembers = { ...NO_SEND_RIGHTS, canSendBasic: true, canSendPhotos: true };
  // Shares only the photo permission with the group. Text is allowed by the group alone and polls
  // by the status alone, so photos are what remains for a member.
  const restricted = (is_member: boolean) => ({
    _: 'chatMemberStatusRestricted',
    is_member,
    permissions: { can_send_photos: true, can_send_polls: true },
  });

  // Undefined and null differ on purpose: while the status loads everything is allowed, whereas a
  // known absence of a status falls back to the group's permissions.
  it.each([
    ['a status that still loads', undefined, ALL_SEND_RIGHTS],
    ['no status', null, ofMembers],
    ['the creator', { _: 'chatMemberStatusCreator' }, ALL_SEND_RIGHTS],
    ['a restricted member', restricted(true), { ...NO_SEND_RIGHTS, canSendPhotos: true }],
    ['a restricted outsider', restricted(false), NO_SEND_RIGHTS],
    ['one who left', { _: 'chatMemberStatusLeft' }, NO_SEND_RIGHTS],
  ])('follow from %s', (_name, status, expected) => {
    expect(effectiveSendRights(group, status as Td.ChatMemberStatus)).toEqual(expected);
  });

  it('give a reason against polls only once it is known', () => {
    const chat = { type: { _: 'chatTypePrivate', user_id: 1 } as const };
    // toEqual ignores undefined fields but would fail on a reason with text, so this proves that
    // none is given yet.
    expect(pollCreationCapability(chat, ALL_SEND_RIGHTS)).toEqual({
      visible: true,
      canCreate: false,
      forceAnonymous: false,
    });
    expect(pollCreationCapability(chat, ALL_SEND_RIGHTS, false).disabledReason).toMatch(/Saved Messages/);
    expect(pollCreationCapability(group, ALL_SEND_RIGHTS)).toEqual({
      visible: true,
      canCreate: true,
      forceAnonymous: true,
    });
  });

  it('read the slow mode from whatever is stored', () => {
    // Covers a stored value, a record without the field, broken JSON and no record. The last three
    // must give 0 instead of throwing.
    expect(['{"slow_mode_delay_expires_in":12.5}', '{}', '{', null].map(slowModeDelayExpiresIn)).toEqual([
      12.5, 0, 0, 0,
    ]);
  });
});

// Unknown codes come back unchanged. "constructor" is among them because a plain object lookup
// would find the inherited member of that name instead of nothing.
it.each([
  ['', 'Message failed to send.'],
  ['SLOWMODE_WAIT_30', 'Slow mode is active. Try again in 30s.'],
  ['USER_BANNED_IN_CHANNEL', "You're banned from sending messages here."],
  ['USER_IS_BLOCKED', 'This person has blocked you.'],
  ['400: CHAT_WRITE_FORBIDDEN', '400: CHAT_WRITE_FORBIDDEN'],
  ['constructor', 'constructor'],
])('words the refusal %j', (message, expected) => {
  expect(describeSendError({ message })).toBe(expected);
});

it('offers for a mention those whose whole name or first username matches', () => {
  const named = (...active_usernames: string[]) => ({ usernames: { active_usernames } as Td.usernames });
  const users = [{ first_name: 'Ada', last_name: 'Byron' }, named('Countess'), named('x', 'counter')];
  // The query spans the end of the first name and the start of the last, in another case and with
  // a leading space, so it matches only against the joined name.
  expect(filterMentionCandidates(users, ' A B')).toEqual([users[0]]);
  // The third user has "counter" as a second username, which must not match; an empty query below
  // keeps everyone.
  expect(filterMentionCandidates(users, 'count')).toEqual([users[1]]);
  expect(filterMentionCandidates(users, '')).toEqual(users);
});
