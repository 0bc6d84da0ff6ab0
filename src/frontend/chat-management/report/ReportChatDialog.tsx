/*
 * Leads the user through reporting a chat or some of its messages, one step at a time in a single
 * dialog. useReportFlow holds the current step, the typed details and the steps to go back to. The
 * component maps the kind of step to a title, a body and buttons, and hands choices and details
 * back to the flow, which then supplies the next step.
 */
import { ChevronRight, CircleCheck } from '../../foundation/icons';
import { Button, Dialog, EmptyState, Text, TextArea } from '../../foundation/ui';
import styles from './ReportChatDialog.module.css';
import type { ReportFlow } from './reportFlow';
import { useReportFlow } from './useReportFlow';

export interface ReportChatDialogProps {
  chatId: number;
  /**
   * Treated as an empty list when left out.
   */
  messageIds?: readonly number[];
  onClose: () => void;
}

const DETAILS_MAX_LENGTH = 1024;
/** The button that closes the dialog after a step that is the last. */
const endings: { [Kind in ReportFlow['step']['kind']]?: string } = { success: 'Done', error: 'Close' };

/** Shows the steps that Telegram asks for. Open while mounted. */
export function ReportChatDialog({ chatId, messageIds = [], onClose }: ReportChatDialogProps) {
  // The key is built from the ids, such as "5,10,11" for chat 5 with messages 10 and 11, so
  // another target remounts Report and its flow starts afresh. Since it compares contents, a new
  // array with the same ids does not remount it; the default `[]` is such a new array on each
  // render.
  return (
    <Report key={[chatId, ...messageIds].join()} chatId={chatId} messageIds={messageIds} onClose={onClose} />
  );
}

function Report({ chatId, messageIds, onClose }: Required<ReportChatDialogProps>) {
  const flow = useReportFlow(chatId, messageIds);
  const { step, isSubmitting } = flow;

  // Going back needs an earlier step on the stack, and is withdrawn after success even if the
  // stack still holds some. Only the text step has a submit handler, because an option acts on the
  // click itself. The extra closing button appears for the kinds listed in `endings`, so an error
  // offers "Close" and, with earlier steps on the stack, also the way back.
  return (
    <Dialog
      isOpen
      tall
      size="sm"
      title={step.kind === 'options' ? step.title : 'Report'}
      busy={isSubmitting}
      onClose={onClose}
      onBack={flow.backStack.length > 0 && step.kind !== 'success' ? flow.goBack : undefined}
      onSubmit={step.kind === 'text' ? () => flow.submitDetails(step.optionId) : undefined}
      submitLabel="Report"
      cancelLabel={null}
      actions={
        endings[step.kind] && (
          <Button variant={step.kind === 'error' ? 'secondary' : 'primary'} onClick={() => onClose()}>
            {endings[step.kind]}
          </Button>
        )
      }
    >
      {step.kind === 'loading' && <EmptyState compact tone="loading" title="Loading..." />}
      {step.kind === 'options' && (
        <div className={styles.options}>
          {step.options.map(({ id, text }) => (
            <button
              key={id}
              type="button"
              className={styles.option}
              disabled={isSubmitting}
              onClick={() => flow.choose(id)}
            >
              {text}
              <ChevronRight size={18} />
            </button>
          ))}
        </div>
      )}
      {step.kind === 'text' && (
        <>
          <Text variant="body-small" color="secondary">
            Please enter any additional details relevant for your report.
          </Text>
          <TextArea
            autoFocus
            fullWidth
            rows={4}
            aria-label="Additional details"
            placeholder="Additional details..."
            maxLength={DETAILS_MAX_LENGTH}
            value={flow.details}
            onChange={(event) => flow.setDetails(event.target.value)}
          />
        </>
      )}
      {step.kind === 'success' && (
        <EmptyState
          compact
          icon={<CircleCheck />}
          title="Thank you! Your report will be reviewed by the Telegram team."
        />
      )}
      {step.kind === 'error' && <EmptyState compact tone="error" title={step.message} />}
    </Dialog>
  );
}
