import { completeDocument } from './document';

const fragments = {
  WorkspaceActivityPageFields: `fragment WorkspaceActivityPageFields on WorkspaceActivityPage {
  entries {
    id
    cursor
    position
    tsMs
    audience
    contactId
    payload
    unread
  }
  invalidations {
    scope
    contactId
    eventId
  }
  cursor
  olderCursor
  hasMore
  reset
  readPosition
  unreadCount
}`,
};

/** The requests of a workspace's activity feed by purpose, each with the root field of its response. */
export const activityOperations = {
  sync: {
    rootField: 'syncWorkspaceActivity',
    document: completeDocument(
      `query WorkspaceActivitySync($orgId: ID!, $cursor: String) {
  syncWorkspaceActivity(orgId: $orgId, cursor: $cursor, limit: 500) {
    ...WorkspaceActivityPageFields
  }
}`,
      fragments,
    ),
  },
  older: {
    rootField: 'workspaceActivityHistory',
    document: completeDocument(
      `query WorkspaceActivityOlder($orgId: ID!, $beforeCursor: String) {
  workspaceActivityHistory(orgId: $orgId, beforeCursor: $beforeCursor, limit: 500) {
    ...WorkspaceActivityPageFields
  }
}`,
      fragments,
    ),
  },
  read: {
    rootField: 'markWorkspaceActivityRead',
    document: completeDocument(
      `mutation WorkspaceActivityRead($orgId: ID!, $cursor: String!) {
  markWorkspaceActivityRead(orgId: $orgId, cursor: $cursor) {
    ...WorkspaceActivityPageFields
  }
}`,
      fragments,
    ),
  },
} as const;

export type ActivityMode = keyof typeof activityOperations;
