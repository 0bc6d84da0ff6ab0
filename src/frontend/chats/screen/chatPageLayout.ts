import { useIsNarrowerThan } from '../../foundation/ui';

export type ActivePane = 'list' | 'chat';

/** From the narrowest to the widest page. The style sheet sets the width of the list column for each. */
type PageMode = 'one-pane' | 'single-pane' | 'compact' | 'wide';

const ONE_PANE_BELOW_PX = 640;
const SINGLE_PANE_BELOW_PX = 880;
const COMPACT_BELOW_PX = 1200;

export function usePageMode(): PageMode {
  const isOnePane = useIsNarrowerThan(ONE_PANE_BELOW_PX);
  const isSinglePane = useIsNarrowerThan(SINGLE_PANE_BELOW_PX);
  const isCompact = useIsNarrowerThan(COMPACT_BELOW_PX);
  if (isOnePane) return 'one-pane';
  if (isSinglePane) return 'single-pane';
  return isCompact ? 'compact' : 'wide';
}

export const isSinglePaneMode = (mode: PageMode) => mode === 'one-pane' || mode === 'single-pane';

/** Only the narrowest page shows either the list or the conversation. */
export function computeChatPageLayout(mode: PageMode, activePane: ActivePane, hasSelectedChat: boolean) {
  const showChatArea = hasSelectedChat && (mode !== 'one-pane' || activePane === 'chat');
  return { showChatArea, showChatList: mode !== 'one-pane' || !showChatArea };
}
