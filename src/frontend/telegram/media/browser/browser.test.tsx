/*
 * Tests the shared media browser and its counts through a scripted bridge that answers requests by
 * name and records them. Deferred answers let a test decide when a reply arrives, which is how
 * late, overtaken and failed replies are reproduced. The first group renders the whole browser and
 * checks paging, viewing and opening; the second runs the count hooks alone and checks which
 * answers reach their cache.
 */
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { describe, expect, it, vi } from 'vitest';
import type { MessageSearchPage } from '../../../../shared/telegram-conversations';
import { runResets } from '../../../foundation/stores';
import { deferred, scriptBridge } from '../../../foundation/testing';
import { file, message } from '../testing';
import { SharedMediaBrowser } from './SharedMediaBrowser';
import type { SharedMediaKind } from './tabs';
import { useIsSharedMediaCounted, useSharedMediaCounts } from './useSharedMediaCounts';

const bridge = scriptBridge();

/**
 * The id serves as the message id, the file id and the file name, so one number identifies a photo
 * throughout a test.
 */
const photo = (id: number, chat_id = 1) =>
  message(
    id,
    { _: 'messagePhoto', photo: { sizes: [{ width: 9, height: 9, photo: file(id, `/${id}.jpg`) }] } },
    { chat_id },
  );
const document = (id: number, file_name: string, mime_type: string) =>
  message(id, { _: 'messageDocument', document: { file_name, mime_type, document: file(id) } });
/**
 * The total of 120 is far above what the scripted pages hold, so a heading shows whether it comes
 * from this prop or from the loaded messages.
 */
const browser = (kind: SharedMediaKind) => (
  <SharedMediaBrowser chatId={1} chatName="Club" mediaType={kind} totalCount={120} onClose={() => {}} />
);

describe('the browser', () => {
  it('goes on into the group that the chat was upgraded from, and then knows the true total', async () => {
    const oldest = deferred<MessageSearchPage>();
    bridge.answer('entity:migratedHistory', { migratedFromChatId: -7 });
    // Chat 1 answers with messages 9 and 8, then with 8 again, and so ends at a next id of 0. Only
    // then is chat -7 asked, whose reply is held back.
    bridge.answer('entity:searchPage', ({ chatId, fromMessageId }) => {
      if (chatId === -7) return oldest.promise;
      return fromMessageId
        ? { messages: [photo(8)], nextFromMessageId: 0 }
        : { messages: [photo(9), photo(8)], nextFromMessageId: 8 };
    });
    render(browser('photos'));
    await waitFor(() => expect(bridge.calls('entity:searchPage')).toHaveLength(3));
    // With the old group's page still open, the list has not ended, so the heading keeps the total
    // that was passed in.
    expect(screen.getByText('120 photos')).toBeDefined();

    // Message 8 of chat -7 is not the message 8 of chat 1. The repeated 8 within chat 1 counts
    // once, which makes 9, 8 and the old 8: three photos.
    oldest.resolve({ messages: [photo(8, -7)], nextFromMessageId: 0 });
    await screen.findByText('3 photos');
    expect(
      bridge.calls('entity:searchPage').map(({ chatId, fromMessageId }) => [chatId, fromMessageId]),
    ).toEqual([
      [1, 0],
      [1, 8],
      [-7, 0],
    ]);
  });

  it('drops the page of a kind that was left, and does not call a failure empty', async () => {
    const photos = deferred<MessageSearchPage>();
    bridge.answer('entity:searchPage', () => photos.promise);
    const { rerender } = render(browser('photos'));
    // The photos request already holds its own promise, so this failure affects only the videos
    // request that the next render makes.
    bridge.fail('entity:searchPage', 'offline');
    rerender(browser('videos'));
    await act(async () => photos.resolve({ messages: [photo(1)], nextFromMessageId: 0 }));

    await screen.findByText("Couldn't load videos");
    // Tiles are named by title and position, so the late photo would show up as a button whose
    // name ends in 1. The two requests counted below also show that the failed page is not
    // requested again by itself.
    expect(screen.queryByRole('button', { name: /1$/ })).toBeNull();
    expect(bridge.calls('entity:searchPage')).toHaveLength(2);
  });

  it('views pictures among files by key, and opens other files once their download is complete', async () => {
    // The type in capitals must still count as a picture. The viewer takes a.png and c.mp4 and
    // passes over the PDF between them, hence 2 items and not 3.
    const messages = [
      document(3, 'a.png', 'IMAGE/PNG'),
      document(2, 'b.pdf', 'application/pdf'),
      document(1, 'c.mp4', 'video/mp4'),
    ];
    bridge.answer('entity:searchPage', { messages, nextFromMessageId: 0 });
    // The download request answers with the path of an unfinished file. That path must not be
    // opened; only a complete snapshot may lead to it.
    bridge.answer('media:download', '/partial/b.pdf');
    bridge.answer('fs:openPath', { ok: true });
    render(browser('files'));

    await userEvent.click(await screen.findByText('a.png'));
    expect(screen.getByText('1 / 2')).toBeDefined();
    // The second press finds no further item, so the viewer stays at 2 / 2 instead of wrapping
    // round to the first.
    await userEvent.keyboard('{ArrowRight}{ArrowRight}');
    expect(screen.getByText('2 / 2')).toBeDefined();
    await userEvent.keyboard('{Escape}');

    await userEvent.click(screen.getByText('b.pdf'));
    const { subscriptionId } = bridge.calls('media:watch').find(({ fileId }) => fileId === 2)!;
    bridge.emit('media:snapshot', {
      subscriptionId,
      snapshot: {
        fileId: 2,
        revision: 1,
        complete: false,
        downloading: true,
        progress: 40,
        localPath: '/partial/b.pdf',
      },
    });
    expect(screen.getByText('Downloading… 40%')).toBeDefined();
    bridge.emit('media:snapshot', {
      subscriptionId,
      snapshot: { fileId: 2, revision: 2, complete: true, localPath: '/b.pdf' },
    });
    // A single call with the final path proves that neither the download's answer nor the snapshot
    // at 40% opened anything.
    expect(bridge.calls('fs:openPath')).toEqual(['/b.pdf']);
  });

  it('opens each file that is waited for, but none over what the user goes on to write', async () => {
    const names = ['a.pdf', 'b.pdf', 'c.pdf'];
    const messages = names.map((name, index) => document(index + 1, name, 'application/pdf'));
    bridge.answer('entity:searchPage', { messages, nextFromMessageId: 0 });
    // No path comes back from the request itself, so each file can open only through the snapshot
    // that arrive sends.
    bridge.answer('media:download', null);
    bridge.answer('fs:openPath', { ok: true });
    render(browser('files'));
    for (const name of names) await userEvent.click(await screen.findByText(name));
    // Finds the subscription that the click on this file created and reports the file as complete
    // on it.
    const arrive = (fileId: number) => {
      const { subscriptionId } = bridge.calls('media:watch').find((watch) => watch.fileId === fileId)!;
      const snapshot = { fileId, revision: 1, complete: true, localPath: `/${fileId}.pdf` };
      bridge.emit('media:snapshot', { subscriptionId, snapshot });
    };
    // Files open in the order in which they arrive, not in which they were clicked: 2 comes before
    // 1.
    act(() => arrive(2));
    act(() => arrive(1));
    // Stands for the user typing somewhere in the window. File 3 is still awaited at this point,
    // and its arrival must no longer open it.
    fireEvent(window, new InputEvent('beforeinput', { bubbles: true }));
    act(() => arrive(3));
    expect(bridge.calls('fs:openPath')).toEqual(['/2.pdf', '/1.pdf']);
  });

  it('opens a link without a scheme as a secure one, and an unsafe one not at all', async () => {
    const open = vi.spyOn(window, 'open').mockReturnValue(null);
    // The first address has no scheme and is listed by its host without the www; the second has a
    // scheme that must not reach window.open.
    const messages = ['www.a.example/x', 'file:///etc/passwd'].map((url, id) =>
      message(id, { _: 'messageText', link_preview: { url } }, { date: 0 }),
    );
    bridge.answer('entity:searchPage', { messages, nextFromMessageId: 0 });
    render(browser('links'));
    fireEvent.click(await screen.findByText('a.example'));
    fireEvent.click(screen.getByText('file:///etc/passwd'));
    expect(open).toHaveBeenCalledExactlyOnceWith('https://www.a.example/x', '_blank', 'noopener,noreferrer');
  });
});

describe('the counts', () => {
  it("prefer the server's answer to a later local one, and show at once the next time", async () => {
    const local = deferred<Record<string, number>>();
    // All local requests share one promise that is resolved last. The server answers for photos at
    // once and fails for the other kinds.
    bridge.answer('entity:mediaCounts', ({ returnLocal, filters }) => {
      if (returnLocal) return local.promise;
      return 'photos' in filters ? { photos: 9 } : Promise.reject(new Error('offline'));
    });
    const first = renderHook(() => useSharedMediaCounts(1));
    await waitFor(() => expect(first.result.current.photos).toBe(9));
    // Photos keep the server's 9 although the local 2 comes later. Videos take the local 3, as the
    // server failed, and the -1 for files means unknown and leaves 0.
    await act(async () => local.resolve({ photos: 2, videos: 3, files: -1 }));
    first.unmount();

    expect(renderHook(() => useSharedMediaCounts(1)).result.current).toMatchObject({
      photos: 9,
      videos: 3,
      files: 0,
    });
    // One local request per kind makes seven, all from the first mount. The second mount finds the
    // chat in the cache and asks only the server.
    expect(bridge.calls('entity:mediaCounts').filter(({ returnLocal }) => returnLocal)).toHaveLength(7);
  });

  it('are complete once every kind was answered, be it with a failure', async () => {
    const late = deferred<Record<string, number>>();
    bridge.answer('entity:mediaCounts', ({ returnLocal, filters }) => {
      // Local failures do not count as answers, so completeness depends on the server's replies
      // alone.
      if (returnLocal) return Promise.reject(new Error('unknown here'));
      // For kinds other than photos this reply lacks their count, which is handled like a failure:
      // answered, but with the count unchanged. Only links stay open.
      return 'links' in filters ? late.promise : { photos: 9 };
    });
    const read = () => ({ ...useSharedMediaCounts(1), isComplete: useIsSharedMediaCounted(1) });
    const { result } = renderHook(read);
    await waitFor(() => expect(result.current.photos).toBe(9));
    expect(result.current.isComplete).toBe(false);
    await act(async () => late.reject(new Error('offline')));
    expect(result.current.isComplete).toBe(true);
  });

  it('ignore what is answered after signing out', async () => {
    const answer = deferred<Record<string, number>>();
    bridge.answer('entity:mediaCounts', () => answer.promise);
    const { result } = renderHook(() => useSharedMediaCounts(1));
    // The reset empties the cache while the requests are still open. Their answer of 9 must not be
    // written into it afterwards.
    act(() => runResets('cache'));
    await act(async () => answer.resolve({ photos: 9 }));
    expect(result.current.photos).toBe(0);
  });
});
