// Updates of the program: what the backend decides, how the user is asked, and how the new version gets in place.

export { UpdateControlManager } from './update-manager';
