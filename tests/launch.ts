import { beforeAll, type RunnerTestSuite as Suite, type RunnerTestCase as Test, TestRunner } from 'vitest';
import { pressLikeAPerson } from '../sandbox/hand';
import type * as Sandbox from '../sandbox/launch';
import { describeWindow } from './failure-report';

export type { Outside, SandboxApp } from '../sandbox/launch';

// The built sandbox, which starts the built program next to it.
const sandbox = (await import('../dist/sandbox/launch.js' as string)) as typeof Sandbox;
export const { createOutside } = sandbox;

const running = new Set<Sandbox.SandboxApp>();

export async function launchApp(options?: Sandbox.LaunchOptions): Promise<Sandbox.SandboxApp> {
  const app = await sandbox.launchApp(options);
  pressLikeAPerson(app.page);
  running.add(app);
  void app.ended.then(() => running.delete(app));
  return app;
}

/** Adds to a failure what can be seen only as long as the program runs. */
async function explain({ name, result }: Test | Suite): Promise<void> {
  if (!result?.errors?.length) return;
  for (const app of running) {
    result.errors.push({ name: 'The window', message: await describeWindow(app, name), stack: '' });
  }
}

const suitesIn = (suite: Suite): Suite[] => [
  suite,
  ...suite.tasks.flatMap((task) => (task.type === 'suite' ? suitesIn(task) : [])),
];

// The hooks that end a test run in reverse. Added only now, these come before those that end the program.
// biome-ignore lint/correctness/noEmptyPattern: the test runner wants a pattern here
beforeAll(({}, file) => {
  TestRunner.getSuiteHooks(file).afterEach.push(({ task }) => explain(task));
  for (const suite of suitesIn(file)) TestRunner.getSuiteHooks(suite).afterAll.push(() => explain(suite));
});
