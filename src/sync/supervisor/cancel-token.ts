/** Says whether the work begun for one opening of a workspace is still wanted. */
export class SyncCancelToken {
  private readonly controller = new AbortController();

  get cancelled(): boolean {
    return this.controller.signal.aborted;
  }

  /** Aborted with the token, so that a pause can end early. */
  get signal(): AbortSignal {
    return this.controller.signal;
  }

  cancel(): void {
    this.controller.abort();
  }
}

/** Whether a workspace is the open one. */
export type IsActiveOrg = (orgId: string) => boolean;
