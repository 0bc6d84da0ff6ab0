/*
 * Starts the renderer: session and page-wide set-up first, then crash reporting, then the sign-in
 * controller and the first render, and last the work that can wait. The order of the calls
 * matters, as some run unawaited beside the steps after them.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { pageConfig } from './foundation/config';
import {
  initObservabilityContext,
  initRendererCrashReporting,
  rendererLog,
  startRendererHealthBeacon,
  traceFirstRender,
} from './foundation/observability';
import { PageRouter } from './foundation/routes';
import { configureIdentityProvider, createAuthController, readHeldSession } from './foundation/session';
import { guardRestingPointer, guardVanishedField, joinTypedRings } from './foundation/ui';
import {
  AppRoot,
  connectAhead,
  loadTypefacesLater,
  RootErrorBoundary,
  removeLegacyContactsEvents,
  trackWindowResizing,
} from './shell/root';

configureIdentityProvider();
void readHeldSession(); // the page's copy of the tokens is then there when the start-up checks need it
connectAhead(pageConfig.authCheckUrl);
removeLegacyContactsEvents();
trackWindowResizing();
guardRestingPointer();
guardVanishedField();
joinTypedRings();
// The module waits here, so nothing below, the first render included, runs before this settles.
await initRendererCrashReporting();
initObservabilityContext();
/**
 * Created outside React, so the double rendering of `StrictMode` in development can't create a
 * second controller.
 */
const auth = createAuthController();
auth.start(); // the main process answers while the page draws for the first time
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <PageRouter>
      <RootErrorBoundary>
        <AppRoot auth={auth} />
      </RootErrorBoundary>
    </PageRouter>
  </StrictMode>,
);
// `render` only schedules the drawing, so this line doesn't mean that the page is already visible.
rendererLog.info('Renderer bootstrap complete');
traceFirstRender();
startRendererHealthBeacon();
loadTypefacesLater();
