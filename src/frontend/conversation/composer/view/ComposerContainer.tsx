import { useGeneralPrefs } from '../../../telegram/preferences';
import { ComposerView, type ComposerViewProps } from './ComposerView';
import { type ComposerInput, type ComposerStanding, useComposerController } from './useComposerController';

type ComposerContainerProps = ComposerInput &
  ComposerStanding &
  Pick<ComposerViewProps, 'botCommands' | 'onSelectBotCommand'>;

/** The composer of one draft; a keystroke re-renders nothing above it. Must be keyed by the draft key. */
export function ComposerContainer({ botCommands, onSelectBotCommand, ...input }: ComposerContainerProps) {
  const composer = useComposerController(input);
  const prefs = useGeneralPrefs();
  return (
    <ComposerView
      composer={composer}
      prefs={prefs}
      botCommands={botCommands}
      onSelectBotCommand={onSelectBotCommand}
    />
  );
}
