/**
 * The shared contact directory of the workspaces: an exact copy of what the viewer may see, and the page's way to it.
 *
 *     const contacts = createContactsDomain({ getDb, account, clock });
 *     const engine = createSyncEngine({ …, createContactSync: contacts.createContactSync }); // keeps the copy current
 *     const dispose = contacts.registerChannels({ … });
 *
 * `backend` sends the GraphQL requests, `persistence` stores the copy, `sync` keeps it current, `service`
 * handles the page's single requests, `workflows` run those that take several, `watches` push changes,
 * `people` lists who can be imported.
 */
import type { AccountContext } from '../../core/account';
import type { Db } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import { undoAll } from '../../shared/undo';
import type { CreateContactSync } from '../../sync';
import { ContactsGraphqlGateway } from './backend/gateway';
import type { ContactChannelServices } from './channel-services';
import { registerContactsIpc } from './channels';
import { registerImportReadinessPoller } from './people/channels';
import { createContactRepositories } from './persistence';
import { ContactSyncCoordinator } from './sync/coordinator';
import { registerContactImportWatch } from './watches/import-channels';

export interface ContactsDomainOptions {
  getDb(): Db;
  account: AccountContext;
  clock: Clock;
}

export interface ContactsDomain {
  /** For the sync engine, which decides when the contacts are brought up to date. */
  createContactSync: CreateContactSync;
  /** Registers the channels of contacts and people; returns a function that unregisters them. */
  registerChannels(
    services: Omit<ContactChannelServices, keyof ContactsDomainOptions | 'repositories'>,
  ): () => void;
}

export function createContactsDomain(options: ContactsDomainOptions): ContactsDomain {
  const { getDb, account, clock } = options;
  // The repositories are synchronous, so an account that is active when they start still is when they commit.
  const repositories = createContactRepositories(() => account.accountStore.read(getDb(), (db) => db));
  return {
    createContactSync: (gql, emitter) =>
      new ContactSyncCoordinator({ ...repositories, api: new ContactsGraphqlGateway(gql), emitter, clock }),
    registerChannels(given) {
      const services = { ...given, ...options, repositories };
      return undoAll([
        registerContactImportWatch(services),
        registerImportReadinessPoller(services),
        registerContactsIpc(services),
      ]);
    },
  };
}
