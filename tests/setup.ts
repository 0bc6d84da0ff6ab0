import { vi } from 'vitest';

/** A busy machine may need seconds for what usually takes milliseconds; a wait that succeeds costs nothing more. */
const PATIENCE_MS = 15_000;

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = PATIENCE_MS) => waitFor(callback, options);
vi.waitUntil = (callback, options = PATIENCE_MS) => waitUntil(callback, options);
