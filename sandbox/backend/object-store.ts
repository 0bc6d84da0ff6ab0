/*
 * Keeps uploaded objects in a map in memory and hands out signed forms for adding to it. A form
 * carries its own conditions as a base64 policy with an HMAC over that text; when the form is
 * posted, handle passes it to receive, which checks the signature, then the conditions, and only
 * then stores the file. Other requests are answered from the same map, which put fills directly,
 * without a form. The origin must be set before a form or an address is made, because both copy it
 * into their URLs.
 */
import { createHmac, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { readBody } from './listener';

/** A form that lets its holder store one object, in the manner of Amazon S3's presigned POST. */
export interface UploadForm {
  uploadUrl: string;
  method: 'POST';
  fields: Record<string, string>;
  objectKey: string;
  contentType: string;
  expiresAtMs: number;
}

export interface StoredObject {
  bytes: Buffer;
  contentType: string;
}

/**
 * Stores the pictures: accepts them through presigned forms and serves them to everybody who knows the URL.
 */
export interface ObjectStore {
  /** The store's URL without a trailing slash; set once the port is known. */
  origin: string;
  /**
   * The size is exact, not an upper limit: receive refuses smaller files as well as larger ones.
   */
  createForm(objectKey: string, contentType: string, sizeBytes: number): UploadForm;
  find(objectKey: string): StoredObject | undefined;
  put(objectKey: string, object: StoredObject): void;
  /** The URL of a stored object. */
  addressOf(objectKey: string): string;
  handle(request: IncomingMessage, response: ServerResponse): Promise<void>;
}

const FORM_LIFETIME_MS = 10 * 60 * 1000;
export const objectStorePath = '/objects/';

export function createObjectStore(clock: () => number): ObjectStore {
  const objects = new Map<string, StoredObject>();
  // Made anew for each store, so a form is valid only for the store that issued it and not after a
  // restart.
  const secret = randomBytes(32);
  // Signs the encoded policy text as it stands, so receive can check it before decoding anything.
  const signatureOf = (policy: string) => createHmac('sha256', secret).update(policy).digest('hex');

  const store: ObjectStore = {
    origin: '',
    createForm(objectKey, contentType, sizeBytes) {
      const expiresAtMs = clock() + FORM_LIFETIME_MS;
      const conditions: Policy['conditions'] = { key: objectKey, 'Content-Type': contentType, sizeBytes };
      // Nothing about an issued form is remembered; whatever receive must know later has to be in
      // this policy.
      const policy = Buffer.from(JSON.stringify({ expiresAtMs, conditions })).toString('base64');
      return {
        uploadUrl: `${store.origin}${objectStorePath}`,
        method: 'POST',
        fields: {
          key: objectKey,
          'Content-Type': contentType,
          'X-Amz-Algorithm': 'AWS4-HMAC-SHA256',
          'X-Amz-Date': new Date(clock()).toISOString().replace(/[-:]|\.\d{3}/g, ''),
          Policy: policy,
          'X-Amz-Signature': signatureOf(policy),
        },
        objectKey,
        contentType,
        expiresAtMs,
      };
    },
    find: (objectKey) => objects.get(objectKey),
    put: (objectKey, object) => void objects.set(objectKey, object),
    // The random version makes every call return a different URL, so a cache keyed by URL does not
    // answer with an earlier picture. It plays no part in finding the object.
    addressOf: (objectKey) => `${store.origin}${objectStorePath}${objectKey}?version=${randomUUID()}`,

    async handle(request, response) {
      if (request.method === 'POST') {
        const problem = await receive(request);
        if (!problem) return void response.writeHead(204).end();
        response.writeHead(problem.status, { 'content-type': 'application/xml' });
        response.end(`<?xml version="1.0" encoding="UTF-8"?>\n<Error><Code>${problem.code}</Code></Error>`);
        return;
      }
      // The base is there only because URL can't parse a bare path. Taking the pathname drops the
      // version: "/objects/a/b.png?version=1" looks up "a/b.png".
      const path = new URL(request.url ?? '/', 'http://localhost').pathname;
      const object = objects.get(decodeURIComponent(path.slice(objectStorePath.length)));
      if (!object) return void response.writeHead(404).end();
      response.writeHead(200, {
        'content-type': object.contentType,
        'content-length': object.bytes.length,
      });
      response.end(object.bytes);
    },
  };

  /** Stores the object of a form; returns the error, if there is one. */
  async function receive(request: IncomingMessage): Promise<{ status: number; code: string } | undefined> {
    const form = await parseForm(request);
    // A missing field, or a file where text is expected, reads as an empty string, so it fails the
    // comparisons below instead of throwing.
    const text = (name: string) => {
      const value = form?.get(name);
      return typeof value === 'string' ? value : '';
    };
    const file = form?.get('file');
    if (!form || !(file instanceof File)) return { status: 400, code: 'MalformedPOSTRequest' };
    // Fields after the file are not read, so they count as missing.
    if ([...form.keys()].at(-1) !== 'file') return { status: 400, code: 'InvalidArgument' };
    const signature = Buffer.from(text('X-Amz-Signature'));
    const expected = Buffer.from(signatureOf(text('Policy')));
    // timingSafeEqual throws when the lengths differ, so they are compared first.
    if (signature.length !== expected.length || !timingSafeEqual(signature, expected)) {
      return { status: 403, code: 'SignatureDoesNotMatch' };
    }
    // Decoded only after the signature matched, so this is text that createForm wrote and the
    // parsing can rely on its shape.
    const policy = JSON.parse(Buffer.from(text('Policy'), 'base64').toString()) as Policy;
    const { key, 'Content-Type': contentType, sizeBytes } = policy.conditions;
    // The plain fields must repeat the signed values. A form is already expired at the very
    // millisecond of expiresAtMs.
    if (policy.expiresAtMs <= clock() || text('key') !== key || text('Content-Type') !== contentType) {
      return { status: 403, code: 'AccessDenied' };
    }
    // Together the two checks leave one size: a form for 1000 bytes refuses 1001 as too large and
    // 999 as too small.
    if (file.size > sizeBytes) return { status: 400, code: 'EntityTooLarge' };
    if (file.size < sizeBytes) return { status: 400, code: 'EntityTooSmall' };
    // The key and the content type come from the policy; the type that the file part itself
    // declares is ignored.
    objects.set(key, { bytes: Buffer.from(await file.arrayBuffer()), contentType });
    return undefined;
  }

  return store;
}

interface Policy {
  expiresAtMs: number;
  conditions: { key: string; 'Content-Type': string; sizeBytes: number };
}

async function parseForm(request: IncomingMessage): Promise<FormData | undefined> {
  const body = await readBody(request);
  // The multipart boundary is in this header; without it formData can't split the body and
  // rejects.
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  return new Response(new Uint8Array(body), { headers }).formData().catch(() => undefined); // answered as malformed
}
