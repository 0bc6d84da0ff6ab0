/*
 * Tests animated stickers from the packed file to the mounted player, and which sticker a custom
 * emoji ends up showing. Sticker files are built in memory and served through the scripted bridge,
 * so the real reading, unpacking and checking code runs. The player tests replace the drawing
 * library with `loadAnimation`, which each of them sets up before it renders.
 */
import { render, waitFor } from '@testing-library/react';
import { gzipSync, strToU8 } from 'fflate';
import type * as Td from 'tdlib-types';
import { describe, expect, it, vi } from 'vitest';
import { localFileUrl } from '../../../foundation/avatars';
import { collectHealthCounters } from '../../../foundation/observability';
import { deferred, type Sample, scriptBridge } from '../../../foundation/testing';
import { file, scriptVisibility } from '../testing';
import { CustomEmoji } from './CustomEmoji';
import { LottiePlayer } from './LottiePlayer';
import { loadTgsAnimation, TGS_MAX_UNPACKED_BYTES } from './loadTgsAnimation';

// The library needs a canvas, so it is mocked here; a window test covers the real one.
const loadAnimation = vi.hoisted(() => vi.fn());
// The path must be the one that the player imports, and `default` is the export it reads.
// `vi.mock` is moved above the imports, which is why `loadAnimation` is created with `vi.hoisted`.
vi.mock('lottie-web/build/player/lottie_light', () => ({ default: { loadAnimation } }));

const bridge = scriptBridge();

/**
 * A minimal animation that passes the checks; `tgs` overrides single fields of it, so that a
 * refused case differs only in what it tests.
 */
const empty = { w: 512, h: 512, fr: 60, ip: 0, op: 180, layers: [] };
const packed = (text: string) => gzipSync(strToU8(text));
const tgs = (fields: object) => packed(JSON.stringify({ ...empty, ...fields }));
/**
 * Layers of type 0 draw the precomposition whose asset has the id `refId`.
 */
const uses = (...ids: string[]) => ids.map((refId) => ({ ty: 0, refId }));

/**
 * A local file URL makes the loader read through the bridge instead of calling `fetch`.
 */
function load(bytes: Uint8Array) {
  bridge.answer('fs:readFile', () => bytes);
  return loadTgsAnimation(localFileUrl('/a.tgs'));
}

describe('an animated sticker', () => {
  // Each case has to pass the steps before the one it fails at. The sliced file breaks off inside
  // the gzip data, and the oversized one exceeds the limit by a single byte, so it is refused
  // before it is parsed.
  it.each([
    ['TGS animation file is empty', new Uint8Array()],
    ['Failed to decompress TGS animation', tgs({}).slice(0, 30)],
    ['Failed to parse TGS animation JSON', packed('{')],
    ['TGS animation is too large', gzipSync(new Uint8Array(TGS_MAX_UNPACKED_BYTES + 1))],
    ['missing root layers', packed('[]')],
    ['invalid fr', tgs({ fr: '60' })],
    ['invalid composition bounds', tgs({ op: 0 })],
    ['precomposition missing refId', tgs({ layers: [{ ty: 0 }] })],
    ['precomposition a missing layers', tgs({ layers: uses('a') })],
    [
      'cyclic precomposition',
      tgs({
        layers: uses('a'),
        assets: [
          { id: 'a', layers: uses('b') },
          { id: 'b', layers: uses('a') },
        ],
      }),
    ],
  ])('is refused: %s', async (reason, bytes) => {
    await expect(load(bytes)).rejects.toThrow(reason);
  });

  // Using `a` twice in a row is not a cycle, so it is accepted.
  it('may use one precomposition twice, and loses whatever lies outside its file', async () => {
    const embedded = { id: 'own', p: 'data:image/png;base64,AA==', e: 1 };
    const pictures = ['own', 'web', 'disk'].map((refId) => ({ ty: 2, refId }));
    const animation = await load(
      tgs({
        layers: uses('a', 'a'),
        assets: [
          { id: 'a', layers: pictures },
          embedded,
          { id: 'web', p: 'https://a.example/x.png', e: 1 },
          { id: 'disk', u: '/home/', p: embedded.p },
        ],
        fonts: { list: [{ fName: 'A', fPath: 'https://a.example/a.css' }] },
      }),
    );
    // Only the embedded picture survives: `web` has an outside address, and `disk` names a folder
    // although its `p` holds data. The layers that drew those two go with them, while the font
    // stays without its path.
    expect(animation).toEqual({
      ...empty,
      layers: uses('a', 'a'),
      assets: [{ id: 'a', layers: [pictures[0]] }, embedded],
      fonts: { list: [{ fName: 'A' }] },
    });
  });
});

describe('the player', () => {
  const livePlayers = () => collectHealthCounters().active_lottie_players;

  it('runs only in view, and is counted while it lives', async () => {
    const setInView = scriptVisibility();
    const player = {
      play: vi.fn(),
      pause: vi.fn(),
      destroy: vi.fn(),
      setSubframe() {},
      // Returns a function, since the player calls it to stop listening when it is destroyed.
      addEventListener: () => () => {},
    };
    loadAnimation.mockReturnValue(player);
    const { unmount } = render(<LottiePlayer animationData={empty} />);
    // The library is imported asynchronously, so the player doesn't exist yet right after
    // rendering.
    await waitFor(() => expect(livePlayers()).toBe(1));
    expect(player.play).not.toHaveBeenCalled();

    setInView(true);
    expect(player.play).toHaveBeenCalledOnce();
    setInView(false);
    expect(player.pause).toHaveBeenCalledOnce();
    unmount();
    expect(player.destroy).toHaveBeenCalledOnce();
    expect(livePlayers()).toBe(0);
  });

  it('reports that it could not be made, and is not counted', async () => {
    const failure = new Error('broken');
    // The error is thrown before the player is counted, so the counter must stay at 0 with nothing
    // to destroy.
    loadAnimation.mockImplementation(() => {
      throw failure;
    });
    const onError = vi.fn();
    render(<LottiePlayer animationData={empty} onError={onError} />);
    await waitFor(() => expect(onError).toHaveBeenCalledWith(failure));
    expect(livePlayers()).toBe(0);
  });
});

it('shows the custom emoji of the newest id only, and the ordinary one until then', async () => {
  // Separate promises let the test settle the two requests in the opposite order to that in which
  // they were made.
  const answers = { old: deferred<Sample<Td.sticker>>(), new: deferred<Sample<Td.sticker>>() };
  bridge.answer('entity:customEmoji', (id) => answers[id as 'old' | 'new'].promise);
  const { container, rerender } = render(<CustomEmoji customEmojiId="old" size={20} fallback="🙂" />);
  rerender(<CustomEmoji customEmojiId="new" size={20} fallback="🙂" />);
  expect(container.textContent).toBe('🙂');

  answers.new.resolve({ sticker: file(2, '/new.webp') });
  // The answer for the old id arrives last and must not replace the newer sticker. Neither sample
  // has a format, so they are drawn as still images.
  answers.old.resolve({ sticker: file(1, '/old.webp') });
  await waitFor(() => expect(container.querySelector('img')?.src).toBe(localFileUrl('/new.webp')));
});
