import type { BridgeGlobals } from './bridge';

declare global {
  /** What the bridge puts there before the page's first script runs. */
  interface Window extends BridgeGlobals {}
}
