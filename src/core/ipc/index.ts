export { Broadcasts } from './broadcasts';
export { type AssertCurrent, IdempotentCommandRegistry } from './idempotent-commands';
export { ChannelRegistry, isAccountScopedChannel, isLoggedIpcChannel, summarizeIpcArgs } from './registry';
export { WatchRegistry } from './watches';
