import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import {
  initObservabilityContext,
  initRendererCrashReporting,
  rendererLog,
  startRendererHealthBeacon,
  traceFirstRender,
} from './foundation/observability';
import { ToastProvider, TooltipDelayProvider } from './foundation/ui';
import { RootErrorBoundary } from './shell/RootErrorBoundary';
import { StartScreen } from './shell/StartScreen';

await initRendererCrashReporting();
initObservabilityContext();
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <RootErrorBoundary>
      <TooltipDelayProvider>
        <ToastProvider>
          <StartScreen account={window.zulvo.account} />
        </ToastProvider>
      </TooltipDelayProvider>
    </RootErrorBoundary>
  </StrictMode>,
);
rendererLog.info('Renderer bootstrap complete');
traceFirstRender();
startRendererHealthBeacon();
