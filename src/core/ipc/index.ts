export { Broadcasts } from './broadcasts';
export { type AssertCurrent, IdempotentCommandRegistry } from './idempotent-commands';
export { ChannelRegistry, type HandlerOptions, isAccountScopedChannel, isLoggedIpcChannel } from './registry';
export { WatchRegistry, watchKey } from './watches';
