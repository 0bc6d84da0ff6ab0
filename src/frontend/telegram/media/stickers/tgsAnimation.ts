import { isRecord } from '../../../../shared/records';

/** The vector animation of a sticker, validated and safe for the player. */
export interface TgsAnimation {
  w: number;
  h: number;
  /** Frames a second. */
  fr: number;
  /** The first frame, and the one after the last. */
  ip: number;
  op: number;
  layers: unknown[];
  [field: string]: unknown;
}

type Fields = Record<string, unknown>;

const PRECOMPOSITION_LAYER = 0;

const invalid = (what: string) => new Error(`Invalid TGS animation: ${what}`);
const recordsOf = (list: unknown): Fields[] => (Array.isArray(list) ? list.filter(isRecord) : []);

function checkPrecompositions(root: TgsAnimation): void {
  const assets = new Map(recordsOf(root.assets).map((asset) => [asset.id, asset]));
  const progress = new Map<string, 'entered' | 'walked'>();
  const walk = (layers: unknown) => {
    for (const { ty, refId } of recordsOf(layers)) {
      if (ty !== PRECOMPOSITION_LAYER) continue;
      if (typeof refId !== 'string') throw invalid('precomposition missing refId');
      const inner = assets.get(refId)?.layers;
      if (!Array.isArray(inner)) throw invalid(`precomposition ${refId} missing layers`);
      if (progress.get(refId) === 'entered') throw invalid('cyclic precomposition');
      if (progress.has(refId)) continue;
      progress.set(refId, 'entered');
      walk(inner);
      progress.set(refId, 'walked');
    }
  };
  walk(root.layers);
}

/** An asset's file is its folder `u` and name `p`, or only `p` if `e` marks it as embedded. */
function namesOutsideFile({ p: name, u: folder, e: isEmbedded }: Fields): boolean {
  if (name === undefined && !folder) return false;
  return !(typeof name === 'string' && name.startsWith('data:image/') && (isEmbedded || !folder));
}

/** Removes external images, fonts and animation parts: untrusted stickers must not load anything. */
function dropOutsideFiles(root: TgsAnimation): void {
  delete root.segments;
  for (const font of recordsOf(isRecord(root.fonts) && root.fonts.list)) delete font.fPath;

  const assets = recordsOf(root.assets);
  const droppedIds = new Set(assets.filter(namesOutsideFile).map(({ id }) => id));
  if (droppedIds.size === 0) return;
  const kept = assets.filter(({ id }) => !droppedIds.has(id));
  root.assets = kept;
  for (const composition of [root, ...kept]) {
    if (!Array.isArray(composition.layers)) continue;
    composition.layers = recordsOf(composition.layers).filter(
      ({ refId }) => !refId || !droppedIds.has(refId),
    );
  }
}

/** Throws if the data would make the player hang or fail. */
export function toTgsAnimation(data: unknown): TgsAnimation {
  if (!isRecord(data) || !Array.isArray(data.layers)) throw invalid('missing root layers');
  for (const name of ['w', 'h', 'fr', 'ip', 'op']) {
    if (!Number.isFinite(data[name])) throw invalid(`invalid ${name}`);
  }
  const animation = data as TgsAnimation;
  const { w, h, fr, ip, op } = animation;
  if (w <= 0 || h <= 0 || fr <= 0 || op <= ip) throw invalid('invalid composition bounds');
  checkPrecompositions(animation);
  dropOutsideFiles(animation);
  return animation;
}
