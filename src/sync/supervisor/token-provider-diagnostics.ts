import { logEvent } from '../../shared/log-record';

/** Logs each time that no window could give out tokens once, and once that one can again. */
export class TokenProviderDiagnostics {
  private refreshParked = false;

  onRefreshParked(): void {
    if (this.refreshParked) return;
    this.refreshParked = true;
    logEvent('warn', 'sync.token_refresh_parked', { reason: 'TOKEN_PROVIDER_UNAVAILABLE' });
  }

  onProviderReady(): void {
    if (!this.refreshParked) return;
    this.refreshParked = false;
    logEvent('info', 'sync.token_provider_restored', {});
  }
}
