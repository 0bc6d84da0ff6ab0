export { type Clock, delay, ManualClock, systemClock } from './clock';
export { CoalescingTimer } from './coalescing-timer';
export { Epoch } from './epoch';
export { KeyedLanes, SerialLane } from './lanes';
export { failAfter, failWhenAborted } from './limits';
export { RestartingTimer } from './restarting-timer';
export { SingleFlight } from './single-flight';
export { Slots } from './slots';
export { mapBounded } from './workers';
