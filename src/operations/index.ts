/**
 * What the user decides about a workspace, carried to the backend and into Telegram.
 *
 *     const jobs = new BulkMembershipJobRunner({ … });   // served and started by the Telegram channels
 *     const dispose = registerOrganizationIpc({ jobs, … });
 *
 * `commands` change the backend alone, `bulk` does so for long lists, `chats` brings Telegram's groups into a
 * workspace and `repair` follows their upgrades. `workflows` carry a membership decision to the backend and hand it to
 * `jobs`, which make it true in Telegram. `campaign` sends one message to many.
 */
export { createBulkMessagingDispatch } from './campaign';
export { registerOrganizationIpc } from './channels';
export { BulkMembershipJobRunner } from './jobs';
