import { pressLikeAPerson } from '../sandbox/hand';
import type * as Sandbox from '../sandbox/launch';

export type { Outside, SandboxApp } from '../sandbox/launch';

// The built sandbox, which starts the built program next to it.
const sandbox = (await import('../dist/sandbox/launch.js' as string)) as typeof Sandbox;
export const { createOutside } = sandbox;

export async function launchApp(options?: Sandbox.LaunchOptions): Promise<Sandbox.SandboxApp> {
  const app = await sandbox.launchApp(options);
  pressLikeAPerson(app.page);
  return app;
}
