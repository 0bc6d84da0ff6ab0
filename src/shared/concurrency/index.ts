export { type Clock, delay, ManualClock, systemClock } from './clock';
export { CoalescingTimer } from './coalescing-timer';
export { Epoch } from './epoch';
export { KeyedLanes, SerialLane } from './lanes';
export { SingleFlight } from './single-flight';
export { mapBounded } from './workers';
