import { type ReactNode, useLayoutEffect } from 'react';
import { HashRouter, useNavigate } from 'react-router';
import { bindNavigation } from './navigate';

/** The page's router, which code outside React uses through `navigate`. */
export function PageRouter({ children }: { children: ReactNode }) {
  return (
    <HashRouter>
      <NavigationBinding />
      {children}
    </HashRouter>
  );
}

function NavigationBinding() {
  const navigate = useNavigate();
  useLayoutEffect(() => bindNavigation(navigate), [navigate]);
  return null;
}
