/** Stars and a three-armed spiral on a 2D canvas, which needs no GPU. Lengths are in scene units. */

const CAMERA = { fieldOfViewRad: Math.PI / 3, near: 0.1, distance: 2.5, reach: 0.6, easing: 0.05 };
/**
 * In each look, `turnRad` is the rotation added per frame and `tiltRad` a fixed lean. `size` is a
 * length in the scene, so it shrinks with distance.
 */
const STARS = { count: 3000, side: 15, size: 0.005, opacity: 0.4, turnRad: 0.0001, tiltRad: 0 };
const SPIRAL = {
  count: 5000,
  radius: 5,
  arms: 3,
  twist: 1.5,
  jitter: 0.4,
  size: 0.012,
  opacity: 0.7,
  turnRad: 0.0004,
  tiltRad: 0.6,
};
const CORE_RGB = [0x4f, 0x46, 0xe5] as const;
const RIM_RGB = [0x93, 0x33, 0xea] as const;
/** The spiral is drawn ring by ring, since changing the colour costs more than drawing a point. */
const COLOR_RINGS = 16;
/**
 * A display with a ratio of 3 is drawn at 2, which limits the number of pixels to fill.
 */
const MAX_PIXEL_RATIO = 2;

type Point = readonly [x: number, y: number, z: number];

/**
 * Points that share one colour, opacity and motion, so the canvas state is set once for the whole
 * group.
 */
interface Cloud {
  look: Pick<typeof STARS, 'size' | 'opacity' | 'turnRad' | 'tiltRad'>;
  color: string;
  points: Point[];
}

function starCloud(): Cloud {
  // Gives coordinates from -7.5 up to 7.5, a cube around the origin.
  const anywhere = () => (Math.random() - 0.5) * STARS.side;
  const points = Array.from({ length: STARS.count }, (): Point => [anywhere(), anywhere(), anywhere()]);
  return { look: STARS, color: 'white', points };
}

function spiralClouds(): Cloud[] {
  const rings = Array.from({ length: COLOR_RINGS }, (_, ring): Cloud => {
    // Dividing by `COLOR_RINGS - 1` lets the last ring reach the rim colour exactly: red runs from
    // 79 in ring 0 to 147 in ring 15.
    const mix = (channel: 0 | 1 | 2) =>
      CORE_RGB[channel] + ((RIM_RGB[channel] - CORE_RGB[channel]) * ring) / (COLOR_RINGS - 1);
    return { look: SPIRAL, color: `rgb(${mix(0)} ${mix(1)} ${mix(2)})`, points: [] };
  });
  // Cubing keeps most offsets small, so the arms stay dense with a few strays: a random 0.5 gives
  // 0.125 × 0.4 = 0.05, and the offset stays below 0.4 either way.
  const jitter = () => Math.random() ** 3 * (Math.random() < 0.5 ? -1 : 1) * SPIRAL.jitter;
  for (let index = 0; index < SPIRAL.count; index++) {
    const share = Math.random();
    const radius = share * SPIRAL.radius;
    // The index picks the arm and the radius bends it. Index 4 belongs to arm 1 and starts at
    // 120°; at radius 2 it is turned 3 radians further.
    const angle = ((index % SPIRAL.arms) * 2 * Math.PI) / SPIRAL.arms + radius * SPIRAL.twist;
    // `share` is below 1, so the ring index stays within 0 to 15; a share of 0.5 lands in ring 8.
    rings[Math.floor(share * COLOR_RINGS)]?.points.push([
      radius * Math.cos(angle) + jitter(),
      jitter(),
      radius * Math.sin(angle) + jitter(),
    ]);
  }
  return rings;
}

export class Galaxy {
  private readonly clouds = [starCloud(), ...spiralClouds()];
  private readonly camera = { x: 0, y: 0 };
  /**
   * Rotation is derived from this count, so its speed follows the frame rate.
   */
  private frames = 0;

  /** Advances by one frame. The pointer's position in the window runs from -0.5 to 0.5. */
  advance(pointer: { x: number; y: number }): void {
    this.frames += 1;
    // Covers 5% of the remaining way each frame. With the pointer at 0.5 the target is 0.3, and
    // the first step from 0 moves to 0.015.
    this.camera.x += (CAMERA.reach * pointer.x - this.camera.x) * CAMERA.easing;
    // The sign is flipped because window coordinates grow downwards while the scene's y grows
    // upwards.
    this.camera.y += (-CAMERA.reach * pointer.y - this.camera.y) * CAMERA.easing;
  }

  draw(context: CanvasRenderingContext2D): void {
    const { canvas } = context;
    const ratio = Math.min(devicePixelRatio, MAX_PIXEL_RATIO);
    const width = Math.round((canvas.clientWidth || innerWidth) * ratio);
    const height = Math.round((canvas.clientHeight || innerHeight) * ratio);
    // Assigning a canvas size erases it and resets its context even when the value is the same, so
    // it is done only on a change. The drawing state is set below on each call for the same
    // reason.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    context.clearRect(0, 0, width, height);
    context.globalCompositeOperation = 'lighter';

    // The distance at which the field of view spans the canvas height: at 60° and 800 pixels it is
    // about 693.
    const focalLength = height / 2 / Math.tan(CAMERA.fieldOfViewRad / 2);
    for (const { look, color, points } of this.clouds) {
      const { m11, m12, m13, m21, m22, m23, m31, m32, m33, m43 } = this.viewOf(look);
      context.fillStyle = color;
      context.globalAlpha = look.opacity;
      for (const [x, y, z] of points) {
        // The camera looks along negative z, so the sign is turned to make points in front
        // positive.
        const depth = -(m13 * x + m23 * y + m33 * z + m43);
        // Skips points behind the camera or almost touching it, which would otherwise be mirrored
        // or hugely enlarged by the division.
        if (depth < CAMERA.near) continue;
        const scale = focalLength / depth;
        // Distant points keep at least one pixel instead of fading out.
        const size = Math.max(1, (look.size * height) / 2 / depth);
        context.fillRect(
          width / 2 + (m11 * x + m21 * y + m31 * z) * scale,
          height / 2 - (m12 * x + m22 * y + m32 * z) * scale,
          size,
          size,
        );
      }
    }
  }

  /** The transform from a cloud's own space to that of the camera, which looks at the origin. */
  private viewOf({ tiltRad, turnRad }: Cloud['look']): DOMMatrix {
    const { x, y } = this.camera;
    const degrees = (radians: number) => (radians * 180) / Math.PI;
    // Each call multiplies on the right, so a point meets them from last to first: spin, tilt, the
    // camera's two turns, then the shift away from it. `rotateSelf` takes degrees, hence the
    // conversion. The zeros matter, since a single argument would mean a turn about z.
    return new DOMMatrix()
      .translateSelf(0, 0, -Math.hypot(x, y, CAMERA.distance))
      .rotateSelf(degrees(Math.atan2(y, Math.hypot(x, CAMERA.distance))), 0, 0)
      .rotateSelf(0, degrees(-Math.atan2(x, CAMERA.distance)), 0)
      .rotateSelf(degrees(tiltRad), 0, 0)
      .rotateSelf(0, degrees(turnRad * this.frames), 0);
  }
}
