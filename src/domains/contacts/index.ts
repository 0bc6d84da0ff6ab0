/**
 * The shared contact directory of the workspaces: an exact copy of what the viewer may see, and the page's way to it.
 *
 *     const contacts = createContactsDomain({ getDb, account, clock });
 *     const engine = createSyncEngine({ …, createContactSync: contacts.createContactSync }); // keeps the copy current
 *     const dispose = contacts.registerChannels({ … });
 *
 * `backend` speaks GraphQL, `persistence` holds the copy, `sync` keeps it in step, `service` answers the page one
 * request at a time, `workflows` run what takes many, `watches` push changes, `people` lists whom one can import.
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
  /** Puts all channels of the contacts and the people directory into service; returns a function that ends them. */
  registerChannels(
    services: Omit<ContactChannelServices, keyof ContactsDomainOptions | 'repositories'>,
  ): () => void;
}

export function createContactsDomain(options: ContactsDomainOptions): ContactsDomain {
  const { getDb, account, clock } = options;
  // The repositories are synchronous, so an account that is active when they get the database stays so to the commit.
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
