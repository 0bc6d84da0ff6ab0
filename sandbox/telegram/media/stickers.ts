/*
 * Builds Lottie animations as plain objects and packs them as gzip files of an exact size. Both
 * stickers pass their shapes through the same layer and pack helpers; one has a single moving
 * ball, the other many petals whose outlines change. Both end in the state they began with, so
 * they loop without a jump.
 */
import { gzipSync } from 'node:zlib';
import { createRandom } from '../../world/random';

const hasComment = 0x10;
/**
 * The fixed part of a gzip header. gzipSync adds no file name here, so the compressed data follows
 * directly.
 */
const GZIP_HEADER_SIZE = 10;
const FRAMES = 120;

/** Real stickers have dozens of layers whose outlines change in every frame. */
const PETAL_COUNT = 48;
const PETAL_CORNERS = 14;
const PETAL_POSES = 8;

const still = (value: number | number[]) => ({ a: 0, k: value });
const ease = { i: { x: 0.6, y: 1 }, o: { x: 0.4, y: 0 } };
/**
 * Three shifted sines give red, green and blue between 0 and 1; the last number is full opacity.
 * Shade 0 gives about 0.5, 0.95 and 0.12.
 */
const colorOf = (shade: number) =>
  still([...[0, 2, 4].map((shift) => 0.5 + 0.5 * Math.sin(shade * 0.8 + shift)), 1]);
const fill = (shade: number, opacity: number) => ({ ty: 'fl', c: colorOf(shade), o: still(opacity), r: 1 });

/** A bouncing ball as a compressed Lottie animation of exactly `size` bytes. */
export function makeAnimatedSticker(variant: number, size: number): Buffer {
  const position = {
    a: 1,
    k: [
      { ...ease, t: 0, s: [256, 150, 0] },
      { ...ease, t: FRAMES / 2, s: [256, 380, 0] },
      { t: FRAMES, s: [256, 150, 0] },
    ],
  };
  const ball = { ty: 'el', d: 1, s: still([180, 180]), p: still([0, 0]) };
  return pack([layer(1, { p: position }, [ball, fill(variant, 100)])], size);
}

/** A waving flower that takes as long to decompress and to play as heavy real stickers. */
export function makeHeavySticker(variant: number, size: number): Buffer {
  const random = createRandom(variant + 1);
  const outline = (length: number) => {
    const angles = Array.from({ length: PETAL_CORNERS }, (_, place) => (2 * Math.PI * place) / PETAL_CORNERS);
    const sway = () => random.between(-40, 40) / 10;
    // The handles follow the direction of the ellipse at each corner; the sign makes the incoming
    // one point back and the outgoing one forward.
    const tangents = (sign: number) =>
      angles.map((angle) =>
        [-length * Math.sin(angle), (length / 3) * Math.cos(angle)].map((it) => Math.round(sign * 0.15 * it)),
      );
    // Before the sway, x runs from 0 to twice the length, so the petal starts at the layer's
    // origin and turning the layer swings it around the centre.
    const v = angles.map((angle) => [
      Math.round(length * (1 + Math.cos(angle))) + sway(),
      Math.round((length / 3) * Math.sin(angle)) + sway(),
    ]);
    return { c: true, v, i: tangents(-1), o: tangents(1) };
  };
  const petals = Array.from({ length: PETAL_COUNT }, (_, place) => {
    // The last petal has length 40 + 47 * 1.6 = 115.2 and reaches about 230, inside the 256 from
    // centre to edge.
    const length = 40 + place * 1.6;
    const poses = Array.from({ length: PETAL_POSES }, () => outline(length));
    // The first pose is repeated at the end: nine keyframes, 15 frames apart, from 0 to 120.
    const k = [...poses, poses[0]].map((pose, step) => ({
      ...ease,
      t: (step * FRAMES) / PETAL_POSES,
      s: [pose],
    }));
    const stroke = { ty: 'st', c: still([1, 1, 1, 1]), o: still(60), w: still(2), lc: 2, lj: 2 };
    const shapes = [{ ty: 'sh', ks: { a: 1, k } }, stroke, fill(variant + place / 10, 85)];
    return layer(place + 1, { r: still(place * 137.5) }, shapes);
  });
  return pack(petals, size);
}

/**
 * Motion is spread last, so it replaces the defaults: the ball brings its own position, a petal
 * its own rotation.
 */
function layer(ind: number, motion: object, shapes: object[]) {
  const rest = { o: still(100), r: still(0) };
  const transform = { ty: 'tr', ...rest, p: still([0, 0]), a: still([0, 0]), s: still([100, 100]) };
  return {
    ddd: 0,
    ind,
    ty: 4,
    sr: 1,
    ks: { ...rest, p: still([256, 256, 0]), a: still([0, 0, 0]), s: still([100, 100, 100]), ...motion },
    ao: 0,
    shapes: [{ ty: 'gr', it: [...shapes, transform] }],
    ip: 0,
    op: FRAMES,
    st: 0,
    bm: 0,
  };
}

/**
 * The size must exceed the compressed length by at least one byte, for the zero that ends the
 * comment. The checksum at the end of a gzip file covers only the uncompressed data, so the header
 * can be changed without computing it again.
 */
function pack(layers: object[], size: number): Buffer {
  const animation = {
    tgs: 1,
    v: '5.5.2',
    fr: 60,
    ip: 0,
    op: FRAMES,
    w: 512,
    h: 512,
    ddd: 0,
    assets: [],
    layers,
  };
  const packed = gzipSync(JSON.stringify(animation));
  // readers refuse bytes after the end, so the filling goes into the comment of the header
  packed[3] = packed[3]! | hasComment;
  const comment = Buffer.alloc(size - packed.length, '.');
  // With 1000 packed bytes and a size of 8000, the comment is 6999 dots and this zero.
  comment[comment.length - 1] = 0;
  return Buffer.concat([packed.subarray(0, GZIP_HEADER_SIZE), comment, packed.subarray(GZIP_HEADER_SIZE)]);
}
