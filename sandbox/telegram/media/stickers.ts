import { gzipSync } from 'node:zlib';

const hasComment = 0x10;
const gzipHeaderSize = 10;

/** A bouncing ball as a compressed Lottie animation of exactly `size` bytes. */
export function makeAnimatedSticker(variant: number, size: number): Buffer {
  const still = (value: number | number[]) => ({ a: 0, k: value });
  const [red, green, blue] = [0, 2, 4].map((shift) => 0.5 + 0.5 * Math.sin(variant * 0.8 + shift));
  const ease = { i: { x: 0.6, y: 1 }, o: { x: 0.4, y: 0 } };
  const animation = {
    tgs: 1,
    v: '5.5.2',
    fr: 60,
    ip: 0,
    op: 120,
    w: 512,
    h: 512,
    nm: 'Ball',
    ddd: 0,
    assets: [],
    layers: [
      {
        ddd: 0,
        ind: 1,
        ty: 4,
        nm: 'Ball',
        sr: 1,
        ks: {
          o: still(100),
          r: still(0),
          p: {
            a: 1,
            k: [
              { ...ease, t: 0, s: [256, 150, 0] },
              { ...ease, t: 60, s: [256, 380, 0] },
              { t: 120, s: [256, 150, 0] },
            ],
          },
          a: still([0, 0, 0]),
          s: still([100, 100, 100]),
        },
        ao: 0,
        shapes: [
          {
            ty: 'gr',
            it: [
              { ty: 'el', d: 1, s: still([180, 180]), p: still([0, 0]) },
              { ty: 'fl', c: still([red!, green!, blue!, 1]), o: still(100), r: 1 },
              {
                ty: 'tr',
                p: still([0, 0]),
                a: still([0, 0]),
                s: still([100, 100]),
                r: still(0),
                o: still(100),
              },
            ],
          },
        ],
        ip: 0,
        op: 120,
        st: 0,
        bm: 0,
      },
    ],
  };
  const packed = gzipSync(JSON.stringify(animation));
  // readers refuse bytes after the end, so the filling goes into the comment of the header
  packed[3] = packed[3]! | hasComment;
  const comment = Buffer.alloc(size - packed.length, '.');
  comment[comment.length - 1] = 0;
  return Buffer.concat([packed.subarray(0, gzipHeaderSize), comment, packed.subarray(gzipHeaderSize)]);
}
