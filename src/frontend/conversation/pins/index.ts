/** The bar above the messages that shows the pinned ones, one at a time. */
export { PinBar } from './PinBar';
