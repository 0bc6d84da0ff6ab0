/*
 * Exercises the pure functions that cut a formatted text into segments, judge links and build
 * copied text, as well as the rendered component. Expected values are written out by hand, except
 * in one seeded random test that compares the results with the raw entities. Component tests press
 * real DOM elements and watch a spied window.open or the scripted Telegram bridge, so they prove
 * what happens before a page opens or a username is looked up.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type * as Td from 'tdlib-types';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { scriptBridge } from '../../foundation/testing';
import {
  copyMessageText,
  FormattedText,
  formattedTextSegments,
  formattedTextToHtml,
  isDeceptiveLinkText,
  linkPreviewNeedsConfirm,
  selectedMessagesText,
  toggleMessagesInSelection,
} from '.';
import { entity, formatted } from './testing';

const bridge = scriptBridge();

/**
 * Flattens a segment to kind, text and styles joined by bars, so a bold "i " reads "plain|i
 * |bold". A link's address and a mention's username are left out and need their own checks.
 */
const outline = (text: Td.formattedText) =>
  formattedTextSegments(text).map(({ kind, text, styles }) => [kind, text, ...styles].join('|'));
const textMessage = (id: number, text: Td.formattedText) => ({
  id,
  content: { _: 'messageText', text } as Td.messageText,
});

describe('segments', () => {
  // The mention covers 3 to 11, so the hashtag starting at 8 loses its meaning and the rest of its
  // range, " #tag", stays plain. Bold covers 1 to 5 and only touches the mention, yet the whole
  // mention becomes bold. The italic entity starts past the end, is clipped to nothing and adds no
  // style.
  it('give a partly styled mention the whole style, and the earlier of two meanings its text', () => {
    const text = formatted(
      'hi @someone #tag',
      entity('Hashtag', 8, 99),
      entity('Mention', 3, 8),
      entity('Bold', 1, 4),
      entity('Italic', 50, 2),
    );
    expect(outline(text)).toEqual(['plain|h', 'plain|i |bold', 'mention|@someone|bold', 'plain| #tag']);
  });

  it('find unmarked mentions, but not in code, e-mail addresses or short names', () => {
    const text = formatted('@coded a@example (@fiver) @four', entity('Code', 0, 6));
    expect(outline(text)).toEqual([
      'plain|@coded|code',
      'plain| a@example (',
      'mention|@fiver',
      'plain|) @four',
    ]);
  });

  // The entity length of 99 is clipped to the address. The second case makes sure that a host
  // followed by a port is not mistaken for a scheme, and the third that an existing scheme keeps
  // its capitals.
  it.each([
    ['a.example/x', 'https://a.example/x'],
    ['a.example:8080/x', 'https://a.example:8080/x'],
    ['HTTP://a.example', 'HTTP://a.example'],
    ['mailto:a@b.example', 'mailto:a@b.example'],
  ])('link %s', (address, url) => {
    expect(formattedTextSegments(formatted(address, entity('Url', 0, 99)))).toMatchObject([
      { kind: 'link', url },
    ]);
  });

  // Leading spaces, tabs and capitals are among the cases because URL parsers ignore them in a
  // scheme. A refused address must cost only the link: the text itself stays, as a plain segment.
  it.each([
    'javascript:alert(1)',
    ' Java\tScript:alert(1)',
    'file:///etc/passwd',
    'local-file://file?path=x',
    'data:text/html,x',
    '../x',
  ])('make no link of %j, on screen or in a copy', (url) => {
    const text = formatted('here', entity('TextUrl', 0, 4, { url }));
    expect(outline(text)).toEqual(['plain|here']);
    expect(formattedTextToHtml(text)).toBe('here');
  });

  // The generator starts from a fixed seed, so a failing round fails again on the next run. The
  // first call makes the seed 7 * 48271 = 337897, and 337897 % 12 is 1, so the first round joins
  // two pieces. The products stay below 2^53 and are therefore exact.
  it('survive random overlapping entities among emoji', () => {
    let seed = 7;
    const below = (limit: number) => {
      seed = (seed * 48271) % 2147483647;
      return seed % limit;
    };
    // The pieces include surrogate pairs, joined emoji, a line break, HTML characters,
    // right-to-left letters and a username that no entity marks.
    const pieces = ['a', ' ', '😀', '👨‍👩‍👧', '\n', '<&>', 'שלום', '@someone'];
    const names = [
      'Bold',
      'Italic',
      'Spoiler',
      'Code',
      'Hashtag',
      'TextUrl',
      'MentionName',
      'BlockQuote',
    ] as const;
    for (let round = 0; round < 200; round += 1) {
      const words = Array.from({ length: 1 + below(12) }, () => pieces[below(pieces.length)]).join('');
      // Offsets run from -2 to one past the end of the text and lengths from 0 to 11, so entities
      // that are empty, begin too early or reach too far all occur.
      const entities = Array.from({ length: below(8) }, () =>
        entity(names[below(names.length)]!, below(words.length + 4) - 2, below(12), {
          url: 'https://a.example',
          user_id: 1,
        }),
      );
      const text = formatted(words, ...entities);

      let position = 0;
      for (const segment of formattedTextSegments(text)) {
        const end = position + segment.text.length;
        const bold = entities.filter(({ type }) => type._ === 'textEntityTypeBold');
        // Reads the unclipped entities directly, which makes it an independent check on the
        // clipping and cutting under test.
        const isBoldAt = (at: number) =>
          bold.some(({ offset, length }) => at >= offset && at < offset + length);
        const boldness = Array.from({ length: end - position }, (_, index) => isBoldAt(position + index));
        expect(segment.styles.includes('bold')).toBe(boldness.includes(true));
        // Ordinary text is cut wherever a style changes, so it must be bold throughout or not at
        // all. Segments with a meaning are exempt, as they take a style that covers just part of
        // them.
        if (segment.kind === 'plain') expect(new Set(boldness).size).toBe(1);
        position = end;
      }
      const { container, unmount } = render(<FormattedText text={text} />);
      expect(container.textContent).toBe(words);
      unmount();
      // The opening paragraph tag keeps leading white space, which an HTML parser drops before the
      // body begins. Line breaks are turned back into newlines because a br element adds nothing
      // to textContent.
      const pasted = new DOMParser().parseFromString(
        `<p>${formattedTextToHtml(text).replaceAll('<br>', '\n')}`,
        'text/html',
      );
      expect(pasted.body.textContent).toBe(words);
    }
  });
});

describe('links', () => {
  it.each([
    ['WWW.A.example.', 'http://a.example/deep?x', false],
    ['https://a.example', 'https://a.example', false],
    ['click here', 'https://a.example', true],
    ['intranet', 'https://intranet', true],
    ['a.example:81', 'https://a.example', true],
    ['bank.example', 'https://bank.example@evil.example', true],
    ['https://аpple.example', 'https://аpple.example', true],
  ])('shown as %s and leading to %s ask: %s', (shown, url, asks) => {
    expect(isDeceptiveLinkText(shown, url)).toBe(asks);
  });

  it('let a preview open directly only when the message shows its host', () => {
    const text = formatted('a.example', entity('Url', 0, 9));
    expect(linkPreviewNeedsConfirm(text, 'https://a.example/page')).toBe(false);
    expect(linkPreviewNeedsConfirm(text, 'https://b.example')).toBe(true);
    expect(linkPreviewNeedsConfirm(undefined, 'https://a.example')).toBe(true);
  });

  // A middle click arrives as auxclick, not click, so both events are tried. fireEvent returns
  // false when the default action was prevented, which shows that the browser did not follow the
  // link by itself.
  it('that may mislead open only after the real address was shown, by any button', async () => {
    const open = vi.spyOn(window, 'open').mockReturnValue(null);
    render(
      <FormattedText
        text={formatted('bank.example', entity('TextUrl', 0, 12, { url: 'https://evil.example' }))}
      />,
    );
    const link = screen.getByRole('link');

    expect(fireEvent(link, new MouseEvent('auxclick', { button: 1, bubbles: true, cancelable: true }))).toBe(
      false,
    );
    await userEvent.click(screen.getByRole('button', { name: 'Cancel' }));
    expect(open).not.toHaveBeenCalled();

    expect(fireEvent.click(link)).toBe(false);
    expect(screen.getByRole('dialog').textContent).toContain('https://evil.example/');
    await userEvent.click(screen.getByRole('button', { name: 'Open' }));
    expect(open).toHaveBeenCalledExactlyOnceWith('https://evil.example', '_blank', 'noopener,noreferrer');
  });
});

// No entity marks the mention here; it is found in the text of the spoiler. The lookup is
// asynchronous, hence the wait, and it receives the username without its "@".
it('uncovers a spoiler with the first press, and follows the mention in it only with the second', async () => {
  bridge.answerTelegram('searchPublicChat', { type: { _: 'chatTypePrivate', user_id: 5 } });
  const onMentionClick = vi.fn();
  render(
    <FormattedText text={formatted('@someone', entity('Spoiler', 0, 8))} onMentionClick={onMentionClick} />,
  );

  fireEvent.click(screen.getByText('@someone'));
  expect(bridge.telegramCalls('searchPublicChat')).toEqual([]);
  fireEvent.click(screen.getByText('@someone'));
  await vi.waitFor(() => expect(onMentionClick).toHaveBeenCalledWith(5));
  expect(bridge.telegramCalls('searchPublicChat')).toEqual([{ username: 'someone' }]);
});

describe('copying', () => {
  const styled = formatted(
    '<a\nb',
    entity('Bold', 0, 4),
    entity('TextUrl', 3, 1, { url: 'https://a.example/?"' }),
  );

  it('escapes text and addresses', () => {
    expect(formattedTextToHtml(styled)).toBe(
      '<strong>&lt;a<br><a href="https://a.example/?&quot;">b</a></strong>',
    );
  });

  // With Object in place of ClipboardItem, the constructor hands back the record it is given, so
  // its keys show the formats written. The four calls give two plain writes, nothing for the
  // sticker, and one write with both formats.
  it('adds HTML only when it is wanted and there is formatting', async () => {
    const clipboard = { write: vi.fn(), writeText: vi.fn() };
    vi.stubGlobal('navigator', { clipboard });
    vi.stubGlobal('ClipboardItem', Object);
    onTestFinished(() => void vi.unstubAllGlobals());

    await copyMessageText(textMessage(1, styled), false);
    await copyMessageText(textMessage(1, formatted('plain')), true);
    await copyMessageText({ content: { _: 'messageSticker' } as Td.messageSticker }, true);
    await copyMessageText(textMessage(1, styled), true);
    expect(clipboard.writeText.mock.calls).toEqual([['<a\nb'], ['plain']]);
    expect(clipboard.write.mock.calls.map(([[item]]) => Object.keys(item))).toEqual([
      ['text/plain', 'text/html'],
    ]);
  });

  // Toggling a group that is only partly selected adds what is missing; toggling it again, now
  // that all of it is selected, removes it. The selection starts as third, second to show that the
  // order of picking does not matter.
  it('takes a selection in the order of the conversation', () => {
    const [first, second, third] = [
      textMessage(1, formatted('one')),
      textMessage(2, formatted('')),
      textMessage(3, formatted('three')),
    ];
    const selected = toggleMessagesInSelection([third, second], [first, second]);
    expect(selectedMessagesText(selected)).toBe('one\n\nthree');
    expect(toggleMessagesInSelection(selected, [first, second])).toEqual([third]);
  });
});
