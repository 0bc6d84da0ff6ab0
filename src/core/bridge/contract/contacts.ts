import type { Channel } from './kinds';

/** What the channels of the workspace contacts and the people directory carry. */
export interface ContactsInvokes {
  'td:listPeople': Channel<unknown, unknown>;
  'contacts:runWorkflow': Channel<unknown, unknown>;
  'contacts:watchImport': Channel<unknown, unknown>;
  'contacts:unwatchImport': Channel<unknown, unknown>;
  'contacts:retryImport': Channel<unknown, unknown>;
  'contacts:importCandidates': Channel<unknown, unknown>;
  'contacts:list': Channel<unknown, unknown>;
  'contacts:get': Channel<unknown, unknown>;
  'contacts:watchDetail': Channel<unknown, unknown>;
  'contacts:unwatchDetail': Channel<unknown, unknown>;
  'contacts:setDetailVisibility': Channel<unknown, unknown>;
  'contacts:retryDetail': Channel<unknown, unknown>;
  'contacts:notesCached': Channel<unknown, unknown>;
  'contacts:refreshNotes': Channel<unknown, unknown>;
  'contacts:activity': Channel<unknown, unknown>;
  'contacts:timeline': Channel<unknown, unknown>;
  'contacts:attributeOptions': Channel<unknown, unknown>;
  'contacts:importPresence': Channel<unknown, unknown>;
  'contacts:includedPeople': Channel<unknown, unknown>;
  'contacts:notifications': Channel<unknown, unknown>;
  'contacts:transferCandidates': Channel<unknown, unknown>;
  'contacts:stats': Channel<unknown, unknown>;
  'contacts:import': Channel<unknown, unknown>;
  'contacts:update': Channel<unknown, unknown>;
  'contacts:setAttributeOptions': Channel<unknown, unknown>;
  'contacts:updateAccess': Channel<unknown, unknown>;
  'contacts:removeMyAccess': Channel<unknown, unknown>;
  'contacts:setSubgroup': Channel<unknown, unknown>;
  'contacts:addNote': Channel<unknown, unknown>;
  'contacts:updateNote': Channel<unknown, unknown>;
  'contacts:deleteNote': Channel<unknown, unknown>;
  'contacts:transferOwnership': Channel<unknown, unknown>;
  'contacts:delete': Channel<unknown, unknown>;
  'contacts:createAttributeOption': Channel<unknown, unknown>;
  'contacts:deleteAttributeOption': Channel<unknown, unknown>;
  'contacts:renameAttributeOption': Channel<unknown, unknown>;
  'contacts:setAttributeOptionArchived': Channel<unknown, unknown>;
}

export interface ContactsEvents {
  'contacts:workflowProgress': unknown;
  'contacts:importChanged': unknown;
  'contacts:importReadinessChanged': unknown;
  'contacts:detailChanged': unknown;
}
