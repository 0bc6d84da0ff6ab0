/*
 * Answers a feedback submission with a receipt that holds a new id and the time of the injected
 * clock.
 */
import { isoTime } from '../times';
import type { OperationFamily, Services } from './family';

/** Feedback from users; tests find it among the recorded requests. */
export function feedbackOperations({ world, clock }: Services): OperationFamily {
  return {
    schema,
    resolvers: {
      // Takes no arguments: the input is only checked against the schema, and nothing of it is
      // kept here.
      submitBetaFeedback: () => ({ feedbackId: world.newId('feedback'), deliveredAt: isoTime(clock()) }),
    },
  };
}

const schema = /* GraphQL */ `
  input SubmitBetaFeedbackInput {
    category: String!
    title: String!
    message: String!
    appVersion: String!
    platform: String!
    senderUsername: String
    senderTitle: String
  }

  type BetaFeedbackReceipt {
    feedbackId: ID!
    deliveredAt: String!
  }

  extend type Mutation {
    submitBetaFeedback(input: SubmitBetaFeedbackInput!): BetaFeedbackReceipt
  }
`;
