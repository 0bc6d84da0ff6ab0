import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import {
  initObservabilityContext,
  initRendererCrashReporting,
  rendererLog,
  startRendererHealthBeacon,
  traceFirstRender,
} from './foundation/observability';
import { PageRouter } from './foundation/routes';
import { configureIdentityProvider } from './foundation/session';
import {
  AppRoot,
  loadTypefacesWhenIdle,
  RootErrorBoundary,
  removeLegacyContactsEvents,
  trackWindowResizing,
} from './shell/root';

configureIdentityProvider();
removeLegacyContactsEvents();
trackWindowResizing();
await initRendererCrashReporting();
initObservabilityContext();
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <PageRouter>
      <RootErrorBoundary>
        <AppRoot />
      </RootErrorBoundary>
    </PageRouter>
  </StrictMode>,
);
rendererLog.info('Renderer bootstrap complete');
traceFirstRender();
startRendererHealthBeacon();
loadTypefacesWhenIdle();
