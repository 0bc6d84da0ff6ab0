import { parseReleaseChannel, type ReleaseChannel } from './release-channel';

/** How crash reporting starts, in either half. */
export interface CrashReportOptions {
  enabled: boolean;
  /** The address that reports go to; never shown or logged. */
  dsn: string;
  release: string | undefined;
  environment: string;
  sendDefaultPii: false;
  /** The same setting for newer clients; without it the service would record IP addresses. */
  dataCollection: {
    userInfo: false;
    cookies: false;
    httpHeaders: false;
    httpBodies: [];
    urlQueryParams: false;
    databaseQueryData: false;
    stackFrameVariables: false;
  };
  /** The share of operations that are traced. */
  tracesSampleRate: number;
  /** Traces are sent as whole events: streamed ones would bypass the scrubber. */
  traceLifecycle: 'static';
  initialScope: { tags: { channel: ReleaseChannel } };
}

export function buildCrashReportOptions({
  channel: channelText,
  isPackaged,
  dsn,
  release,
  devEnabled = false,
}: {
  channel: string;
  isPackaged: boolean;
  dsn: string | undefined;
  release: string | undefined;
  /** Reports from an unpackaged run too. */
  devEnabled?: boolean;
}): CrashReportOptions {
  const channel = parseReleaseChannel(channelText);
  const packagedEnvironment = channel === 'prod' ? 'production' : 'beta';
  return {
    enabled: !!dsn && (isPackaged || devEnabled === true),
    dsn: dsn ?? '',
    release: release || undefined,
    environment: isPackaged ? packagedEnvironment : `development-${channel}`,
    sendDefaultPii: false,
    dataCollection: {
      userInfo: false,
      cookies: false,
      httpHeaders: false,
      httpBodies: [],
      urlQueryParams: false,
      databaseQueryData: false,
      stackFrameVariables: false,
    },
    tracesSampleRate: 0.1,
    traceLifecycle: 'static',
    initialScope: { tags: { channel } },
  };
}
