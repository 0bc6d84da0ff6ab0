/** For component tests only: the real bridge over a scripted main process, and the page's providers. */
export { type Deferred, deferred } from './deferred';
export { currentPath, renderInPage } from './renderInPage';
export { type Sample, type ScriptedBridge, scriptBridge } from './scriptedBridge';
export { passTime } from './time';
