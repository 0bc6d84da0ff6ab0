import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import {
  initObservabilityContext,
  initRendererCrashReporting,
  rendererLog,
  startRendererHealthBeacon,
  traceFirstRender,
} from './foundation/observability';
import { ToastProvider } from './foundation/ui';
import { StartScreen } from './shell/StartScreen';

await initRendererCrashReporting();
initObservabilityContext();
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <ToastProvider>
      <StartScreen account={window.zulvo.account} />
    </ToastProvider>
  </StrictMode>,
);
rendererLog.info('Renderer bootstrap complete');
traceFirstRender();
startRendererHealthBeacon();
