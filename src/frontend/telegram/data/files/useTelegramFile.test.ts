/*
 * Exercises the file hook with a scripted bridge in place of the main process. A test renders the
 * hook, which registers a watch, then publishes snapshots to that watch and checks the state or
 * the URL that results.
 */
import { renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import type { FileSnapshot } from '../../../../shared/telegram-files';
import { scriptBridge } from '../../../foundation/testing';
import { useTelegramFile } from './useTelegramFile';

const bridge = scriptBridge();

/**
 * `watch` is the position among the recorded watch calls, so the hook must have rendered first.
 * The snapshot carries that call's subscription and file id.
 */
function publish(watch: number, snapshot: Partial<FileSnapshot>) {
  const { subscriptionId, fileId } = bridge.calls('media:watch')[watch]!;
  bridge.emit('media:snapshot', { subscriptionId, snapshot: { fileId, complete: false, ...snapshot } });
}

it('shows the newest snapshot, and a file that must be complete only once it is', () => {
  const { result } = renderHook(() => useTelegramFile(7, null, { mode: 'photo', requireComplete: true }));
  expect(bridge.calls('media:watch')).toMatchObject([{ fileId: 7, intent: 'photo' }]);
  expect(result.current.canDownload).toBe(false);

  publish(0, { revision: 9, localPath: '/part', downloading: true, progress: 50 });
  // Revision 7 comes after 9 and is dropped, so the progress stays at 50.
  publish(0, { revision: 7, localPath: null, downloading: false, progress: 0 });
  expect(result.current).toMatchObject({ url: null, isDownloading: true, downloadProgress: 50 });

  publish(0, { revision: 10, localPath: null, downloading: false, error: 'lost' });
  expect(result.current.canDownload).toBe(true);

  // The path is encoded in the URL, and the version is the file id, 7.
  publish(0, { revision: 11, localPath: '/whole', complete: true, progress: 100 });
  expect(result.current).toMatchObject({
    url: 'local-file://file?path=%2Fwhole&version=7',
    canDownload: false,
  });
});

it('keeps the URL when the file gets another id, but gives each file that lay at a path its own', () => {
  const urlOf = (id: number) =>
    renderHook((fileId) => useTelegramFile(fileId, '/cover.jpg'), { initialProps: id });
  const sent = urlOf(1);
  const before = sent.result.current.url;
  // The path is unchanged, so the URL made for id 1 is kept; a separate render with id 3 makes its
  // own.
  sent.rerender(2);
  expect(sent.result.current.url).toBe(before);
  expect(urlOf(3).result.current.url).not.toBe(before);
});

it('never shows the previous file, and ends its watch', () => {
  const paths: Array<string | null> = [];
  const { rerender } = renderHook((fileId) => void paths.push(useTelegramFile(fileId).localPath), {
    initialProps: 1,
  });
  publish(0, { revision: 1, localPath: '/one', complete: true });
  // Emptying the array here leaves only the paths of later renders for the check below.
  expect(paths.splice(0)).toContain('/one');

  rerender(2);
  // Index 0 is still the first file's watch, which has ended by now, so this snapshot must reach
  // nobody.
  publish(0, { revision: 2, localPath: '/one', complete: true });
  expect(paths).not.toContain('/one');
  expect(bridge.calls('media:unwatch')).toEqual([bridge.calls('media:watch')[0]?.subscriptionId]);
});

it('takes a known path for a complete file when there is nothing to watch', async () => {
  // Id 0 counts as no file: nothing is watched, and a download resolves to null.
  const { result } = renderHook(() => useTelegramFile(0, '/known'));
  expect(result.current).toMatchObject({
    localPath: '/known',
    isDownloadComplete: true,
    downloadProgress: 100,
  });
  expect(await result.current.download()).toBeNull();
  expect(bridge.calls('media:watch')).toEqual([]);
});
