import type * as Sandbox from '../sandbox/launch';

// The built sandbox, which starts the built program next to it.
export const { createOutside, launchApp } = (await import(
  '../dist/sandbox/launch.js' as string
)) as typeof Sandbox;
export type { Outside, SandboxApp } from '../sandbox/launch';
