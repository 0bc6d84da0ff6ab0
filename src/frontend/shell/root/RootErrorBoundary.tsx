/*
 * Wraps the page in Sentry's boundary, which catches what its children throw while rendering,
 * calls onError and renders the fallback. Production shows the crash screen, other channels one
 * line of text. The log record carries Sentry's event id, so that it can be matched with the
 * report.
 */
import { ErrorBoundary } from '@sentry/react';
import type { ReactNode } from 'react';
import { describeUnhandledError } from '../../../shared/error-text';
import { isProductionChannel } from '../../foundation/config';
import { CrashScreen, rendererLog } from '../../foundation/observability';
import { Text } from '../../foundation/ui';
import styles from './RootErrorBoundary.module.css';

/** Logs and reports errors that break the page, and shows the crash screen instead. */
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
