import { useEffect, useState } from 'react';
import type { ContactWorkflowRequest, ContactWorkflowResult } from '../../../shared/contact-requests';
import { logFailureAs } from '../../foundation/observability';

type WithoutId<Request> = Request extends unknown ? Omit<Request, 'requestId'> : never;

/** The workflows that one dialog has started. */
export class ContactWorkflows {
  private readonly running = new Set<string>();

  async run(
    request: WithoutId<ContactWorkflowRequest>,
    requestId: string = crypto.randomUUID(),
  ): Promise<ContactWorkflowResult> {
    this.running.add(requestId);
    try {
      return await window.zulvo.contacts.runWorkflow({ ...request, requestId } as ContactWorkflowRequest);
    } finally {
      this.running.delete(requestId);
    }
  }

  /** Nobody waits any more: what runs goes on, but ends where it would have to wait for the connection. */
  abandon(): void {
    for (const requestId of this.running)
      window.zulvo.contacts
        .abandonWorkflow(requestId)
        .catch(logFailureAs('A contact workflow could not be ended:'));
  }
}

/** Workflows that are abandoned when `scope` changes, and at unmount. */
export function useContactWorkflows(scope?: unknown): ContactWorkflows {
  const [workflows] = useState(() => new ContactWorkflows());
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of scope is what ends the effect
  useEffect(() => () => workflows.abandon(), [workflows, scope]);
  return workflows;
}
