import { useGeneralPrefs } from '../../../telegram/preferences';
import { ComposerView, type ComposerViewProps } from './ComposerView';
import { type ComposerInput, type ComposerStanding, useComposerController } from './useComposerController';

type ComposerContainerProps = ComposerInput &
  ComposerStanding &
  Pick<ComposerViewProps, 'canSend' | 'botCommands' | 'onSelectBotCommand'>;

/** The composer of one draft; a keystroke re-renders nothing above it. Must be keyed by the draft key. */
export function ComposerContainer(props: ComposerContainerProps) {
  const { canSend, botCommands, onSelectBotCommand, ...input } = props;
  const composer = useComposerController(input);
  const prefs = useGeneralPrefs();
  return <ComposerView {...{ composer, prefs, canSend, botCommands, onSelectBotCommand }} />;
}
