import { type RenderResult, render } from '@testing-library/react';
import type { ReactElement, ReactNode } from 'react';
import { PageRouter } from '../routes';
import { ToastProvider } from '../ui';

/** The context providers of every screen; also the `wrapper` for `renderHook`. */
function PageProviders({ children }: { children: ReactNode }) {
  return (
    <PageRouter>
      <ToastProvider>{children}</ToastProvider>
    </PageRouter>
  );
}

export function renderInPage(element: ReactElement): RenderResult {
  return render(element, { wrapper: PageProviders });
}

/** The path and query string that the page has navigated to. */
export function currentPath(): string {
  return location.hash.slice(1) || '/';
}
