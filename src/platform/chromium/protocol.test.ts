/*
 * Exercises the protocol's framing and routing without a browser: two in-memory streams stand in
 * for its pipe, and the tests write its replies by hand.
 */
import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { createMessageSplitter, ProtocolConnection, SessionClosedError } from './protocol';

test('messages come out whole however the stream is cut', () => {
  const messages = ['{"a":"é👍"}', '{}', '{"b":2}'];
  const stream = Buffer.from(messages.map((message) => `${message}\0`).join(''));
  // The stream has 26 bytes, so the sizes run from single bytes to one chunk with everything. Size
  // 7, for example, cuts the two-byte é in half, which garbles the text if chunks are decoded
  // before they are joined.
  for (let size = 1; size <= stream.length; size++) {
    const heard: string[] = [];
    const split = createMessageSplitter((text) => heard.push(text));
    for (let i = 0; i < stream.length; i += size) split(stream.subarray(i, i + size));
    expect(heard).toEqual(messages);
  }
});

function connect() {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()];
  const connection = new ProtocolConnection(toBrowser, fromBrowser);
  const say = (message: object) => fromBrowser.write(`${JSON.stringify(message)}\0`);
  return { connection, toBrowser, fromBrowser, say };
}

test('answers, failures and events reach the conversation they belong to', async () => {
  const { connection, say } = connect();
  const page = connection.session('page');
  const heard: string[] = [];
  connection.browser.on('Target.targetDestroyed', ({ targetId }) => heard.push(`browser ${targetId}`));
  page.on('Target.targetDestroyed', ({ targetId }) => heard.push(`page ${targetId}`));
  const answer = connection.browser.send('Browser.getVersion');
  const failure = page.send('Page.enable');
  // Ids count up from 1 across all sessions, so getVersion has 1 and Page.enable has 2. The
  // replies come in reverse order to show that they are matched by id. The event names the page's
  // session, so the browser's listener must stay silent.
  say({ method: 'Target.targetDestroyed', params: { targetId: 'x' }, sessionId: 'page' });
  say({ id: 2, error: { message: 'No' }, sessionId: 'page' });
  say({ id: 1, result: { product: 'Chromium' } });
  await expect(failure).rejects.toThrow('No');
  expect(await answer).toEqual({ product: 'Chromium' });
  expect(heard).toEqual(['page x']);
});

test('nobody waits for a page or a browser that is gone', async () => {
  const { connection, fromBrowser } = connect();
  const onPage = connection.session('page').send('Page.enable');
  const onBrowser = connection.browser.send('Browser.getVersion');
  // Ending the page's session rejects its call alone; the browser's call stays pending until the
  // stream closes.
  connection.endSession('page');
  await expect(onPage).rejects.toThrow(SessionClosedError);
  fromBrowser.destroy();
  await expect(onBrowser).rejects.toThrow(SessionClosedError);
  // A call made after the close is rejected at once instead of waiting for a reply.
  await expect(connection.browser.send('Browser.getVersion')).rejects.toThrow(SessionClosedError);
});
