/*
 * Turns the URL of a gzipped sticker into a checked animation. The bytes come from disk or from
 * `fetch`, are unpacked under a size limit and parsed as JSON, and `toTgsAnimation` then checks
 * the result. A failure at any step rejects the promise.
 */
import { localFileUrlToPath } from '../addresses';
import { type TgsAnimation, toTgsAnimation } from './tgsAnimation';

/** Several times the unpacked size of the largest real stickers; a small gzip file can contain gigabytes. */
export const TGS_MAX_UNPACKED_BYTES = 8 * 1024 * 1024;

async function readBytes(url: string): Promise<Uint8Array> {
  const path = localFileUrlToPath(url);
  if (path !== undefined) {
    const readFile = window.zulvo?.files?.readFile ?? window.api?.readFile;
    if (!readFile) throw new Error('Local file reading is unavailable in this renderer');
    return readFile(path);
  }
  const response = await fetch(url);
  if (!response.ok) {
    throw new Error(
      `Failed to fetch TGS animation (${response.status} ${response.statusText || 'Unknown status'})`,
    );
  }
  return new Uint8Array(await response.arrayBuffer());
}

async function unpack(bytes: Uint8Array): Promise<string> {
  const packed = new Response(bytes as Uint8Array<ArrayBuffer>).body!;
  const reader = packed.pipeThrough(new DecompressionStream('gzip')).getReader();
  const decoder = new TextDecoder();
  let text = '';
  // The size is checked before each read, so a text of exactly the limit still passes, and at most
  // one chunk is decoded beyond it.
  for (let size = 0; size <= TGS_MAX_UNPACKED_BYTES; ) {
    const { done, value } = await reader.read().catch((cause: unknown) => {
      throw new Error('Failed to decompress TGS animation', { cause });
    });
    // The last `decode` flushes a character that was cut off at the end of the data.
    if (done) return text + decoder.decode();
    size += value.byteLength;
    // `stream` holds back a character whose bytes are split between two chunks until the next one
    // arrives.
    text += decoder.decode(value, { stream: true });
  }
  await reader.cancel();
  throw new Error('TGS animation is too large');
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (cause) {
    throw new Error('Failed to parse TGS animation JSON', { cause });
  }
}

/** Reads, unpacks and checks an animated sticker. */
export async function loadTgsAnimation(url: string): Promise<TgsAnimation> {
  const bytes = await readBytes(url);
  if (bytes.byteLength === 0) throw new Error('TGS animation file is empty');
  return toTgsAnimation(parse(await unpack(bytes)));
}
