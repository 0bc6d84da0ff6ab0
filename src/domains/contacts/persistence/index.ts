/** The local copy of the contacts and their labels, kept for each viewer and workspace. */
import type { Db } from '../../../services/sqlite';
import { type ContactAttributeRepository, createContactAttributeRepository } from './attribute-repository';
import { createWorkspaceContactRepository, type WorkspaceContactRepository } from './contact-repository';

export interface ContactRepositories {
  workspaceContactRepository: WorkspaceContactRepository;
  contactAttributeRepository: ContactAttributeRepository;
}

/** Made once: the sync and the service must write through the same two. */
export function createContactRepositories(getDb: () => Db): ContactRepositories {
  return {
    workspaceContactRepository: createWorkspaceContactRepository(getDb),
    contactAttributeRepository: createContactAttributeRepository(getDb),
  };
}
