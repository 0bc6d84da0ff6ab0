import { type IsActiveOrg, SyncCancelToken } from './cancel-token';

/** One opening of a workspace. */
export interface Activation {
  orgId: string;
  token: SyncCancelToken;
}

/** The one workspace that is open, if any. Opening it again is a new activation. */
export class ActiveOrg {
  private activation: Activation | null = null;

  get current(): Activation | null {
    return this.activation;
  }

  /** The present opening of that workspace, if it is the open one. */
  activationOf(orgId: string): Activation | null {
    return this.activation?.orgId === orgId ? this.activation : null;
  }

  readonly isActiveOrg: IsActiveOrg = (orgId) => this.activation?.orgId === orgId;

  /** Whether that opening is still wanted. */
  isLive({ orgId, token }: Activation): boolean {
    return !token.cancelled && this.isActiveOrg(orgId);
  }

  open(orgId: string): Activation {
    this.close();
    const activation = { orgId, token: new SyncCancelToken() };
    this.activation = activation;
    return activation;
  }

  close(): void {
    this.activation?.token.cancel();
    this.activation = null;
  }
}
