/** The information panel of a group or channel, from which it is managed. */
export { GroupInfo } from './GroupInfo';
