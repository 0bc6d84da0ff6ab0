import { describe, expect, it } from 'vitest';
import { ManualClock } from '../../shared/concurrency';
import type { BulkProgressEvent } from '../../shared/events';
import { checked } from '../../telegram/requests';
import { createBulkMessagingDispatch } from '.';
import { groupCampaignAttachments } from './attachments';
import type { BulkMessageRecipient, BulkMessageRequest } from './recipient';
import { renderMessageTemplate } from './template';

it.each([
  ['Hi {name}!', [3, 6], 'Hi Ann!', [[3, 3]]],
  ['{ name } and {name}', [2, 9], 'Ann and Ann', [[0, 6]]],
  ['{name}: 😀 you', [11, 3], 'Ann: 😀 you', [[8, 3]]],
  ['a{constructor}b', [1, 13], 'ab', []],
] as const)('renders "%s" with its formatting', (template, [offset, length], text, ranges) => {
  const bold = { _: 'textEntity', offset, length, type: { _: 'textEntityTypeBold' } } as const;
  const rendered = renderMessageTemplate(template, [bold], { name: 'Ann' });
  expect([rendered.text, rendered.entities.map((it) => [it.offset, it.length])]).toEqual([text, ranges]);
});

it.each([
  [
    ['a.JPG', 'b.png', 'c.mp4', 'd.mp3', 'e.gif', 'f.gif', 'x.png\\g', 'h.pdf'],
    [3, 1, 1, 1, 2],
  ],
  [Array<string>(12).fill('a.jpg'), [10, 2]],
])('groups attachments into albums %#', (paths, sizes) => {
  expect(groupCampaignAttachments(paths).map((group) => group.length)).toEqual(sizes);
});

describe('a campaign', () => {
  const person = (id: number, more?: Partial<BulkMessageRecipient>): BulkMessageRecipient => ({
    id: String(id),
    displayName: '',
    identifier: '',
    ...(more ?? { userId: id }),
  });

  /** Runs the method against a Telegram whose n-th message fails with the n-th text, if there is one. */
  async function run(method: string, request: Partial<BulkMessageRequest>, failures: string[] = []) {
    const clock = new ManualClock();
    const events: BulkProgressEvent[] = [];
    const sent: Array<Record<string, unknown>> = [];
    const dispatch = createBulkMessagingDispatch({
      clock,
      broadcasts: { broadcastBulkProgress: (event) => void events.push(event) },
      files: { isPathAllowedForPage: async (path) => path !== '/etc/passwd' },
    });
    const tdInvoke = checked(async (name, params = {}) => {
      if (!name.startsWith('send')) return { id: params.user_id ?? (params.username === 'ann' ? 77 : 1000) };
      const failure = failures[sent.push(params) - 1];
      if (failure) throw new Error(failure);
    });
    const dispatched = dispatch({ method, params: { templateBody: 'Hi {name}', ...request }, tdInvoke });
    const answer = dispatched.handled && dispatched.result.catch((error: Error) => error.message);
    await clock.advance(60_000);
    return { answer: await answer, events, sent };
  }
  const statuses = (...names: string[]) => ({ results: names.map((status) => ({ status })) });

  it('goes on after a failure, and tells of it at the end', async () => {
    const recipients = [person(1), person(2, {}), person(3, { variables: { username: '@ann' } })];
    const { answer, events, sent } = await run('bulkMessaging.send', { recipients });
    expect(answer).toMatchObject(statuses('sent', 'failed', 'sent'));
    expect(sent.map(({ chat_id }) => chat_id)).toEqual([1, 77]);
    expect(events.at(-1)).toMatchObject({
      status: 'failed',
      processedItems: 2,
      errorMessage: '1 message failed.',
    });
    expect(events[2]!.tsMs - events[1]!.tsMs).toBeGreaterThanOrEqual(1_000);
  });

  it('stops at a rate limit', async () => {
    const recipients = [1, 2, 3, 4].map((id) => person(id));
    const { answer, events } = await run('bulkMessaging.send', { recipients }, ['', 'FLOOD_WAIT_9']);
    expect(answer).toMatchObject(statuses('sent', 'rate_limited', 'skipped', 'skipped'));
    expect(events.slice(2)).toMatchObject([
      { status: 'failed', processedItems: 1, failedItems: 3, completedChunks: 4 },
    ]);
  });

  it('says how many attachments arrived, and captions only the first', async () => {
    const request = { recipients: [person(1)], attachedFilePaths: ['a.jpg', 'b.jpg', 'c.pdf'] };
    const { answer, sent } = await run('bulkMessaging.send', request, ['', 'Too big']);
    const detail = '2 of 3 attachments were accepted by Telegram before the send failed. Too big';
    expect(answer).toMatchObject({ results: [{ status: 'partial', detail }] });
    expect(sent[0]?.input_message_contents).toMatchObject([
      { caption: { text: 'Hi ' } },
      { caption: { text: '' } },
    ]);
  });

  it("is previewed in the user's own chat, but never with a file that the page may not read", async () => {
    const request = {
      recipients: [person(1), person(2, { variables: { name: 'Bo' } })],
      sampleRecipientId: '2',
    };
    expect((await run('bulkMessaging.preview', request)).sent).toMatchObject([
      { chat_id: 1000, input_message_content: { text: { text: 'Hi Bo' } } },
    ]);
    expect(await run('bulkMessaging.preview', { ...request, attachedFilePath: '/etc/passwd' })).toMatchObject(
      {
        answer: 'LOCAL_FILE_NOT_ALLOWED',
        sent: [],
      },
    );
  });
});
