export { Broadcasts } from './broadcasts';
export { ChannelRegistry, type HandlerOptions, isAccountScopedChannel, isLoggedIpcChannel } from './registry';
export { WatchRegistry, watchKey } from './watches';
