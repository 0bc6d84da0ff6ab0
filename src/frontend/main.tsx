import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { HashRouter } from 'react-router';
import {
  initObservabilityContext,
  initRendererCrashReporting,
  rendererLog,
  startRendererHealthBeacon,
  traceFirstRender,
} from './foundation/observability';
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
    <HashRouter>
      <RootErrorBoundary>
        <AppRoot />
      </RootErrorBoundary>
    </HashRouter>
  </StrictMode>,
);
rendererLog.info('Renderer bootstrap complete');
traceFirstRender();
startRendererHealthBeacon();
loadTypefacesWhenIdle();
