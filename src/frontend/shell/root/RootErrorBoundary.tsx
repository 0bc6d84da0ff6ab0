import { ErrorBoundary } from '@sentry/react';
import type { ReactNode } from 'react';
import { describeUnhandledError } from '../../../shared/error-text';
import { isProductionChannel } from '../../foundation/config';
import { CrashScreen, rendererLog } from '../../foundation/observability';
import { Text } from '../../foundation/ui';
import styles from './RootErrorBoundary.module.css';

/** Logs and reports what breaks the page, and stands in for it. */
export function RootErrorBoundary({ children }: { children: ReactNode }) {
  return (
    <ErrorBoundary
      fallback={
        isProductionChannel ? <CrashScreen /> : <Text className={styles.notice}>Something went wrong.</Text>
      }
      onError={(error, componentStack, eventId) =>
        rendererLog.error('renderer.error_boundary', {
          ...describeUnhandledError(error),
          componentStack,
          eventId,
        })
      }
    >
      {children}
    </ErrorBoundary>
  );
}
