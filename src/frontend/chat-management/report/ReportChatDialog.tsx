import { ChevronRight, CircleCheck, Warning } from '../../foundation/icons';
import { Button, Dialog, EmptyState, Text, TextArea } from '../../foundation/ui';
import styles from './ReportChatDialog.module.css';
import { useReportFlow } from './useReportFlow';

export interface ReportChatDialogProps {
  chatId: number;
  messageIds?: readonly number[];
  onClose: () => void;
}

const DETAILS_MAX_LENGTH = 1024;

/** Shows the steps that Telegram asks for. Open while mounted. */
export function ReportChatDialog({ chatId, messageIds = [], onClose }: ReportChatDialogProps) {
  return (
    <Report key={[chatId, ...messageIds].join()} chatId={chatId} messageIds={messageIds} onClose={onClose} />
  );
}

function Report({ chatId, messageIds, onClose }: Required<ReportChatDialogProps>) {
  const flow = useReportFlow(chatId, messageIds);
  const { step, isSubmitting } = flow;

  return (
    <Dialog
      isOpen
      size="sm"
      title={step.kind === 'options' ? step.title : 'Report'}
      busy={isSubmitting}
      onClose={onClose}
      onBack={flow.backStack.length > 0 && step.kind !== 'success' ? flow.goBack : undefined}
    >
      {step.kind === 'loading' && (
        <p role="status" className={styles.loading}>
          Loading...
        </p>
      )}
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
          <Button fullWidth busy={isSubmitting} onClick={() => flow.submitDetails(step.optionId)}>
            Report
          </Button>
        </>
      )}
      {step.kind === 'success' && (
        <>
          <EmptyState
            compact
            icon={<CircleCheck size={24} />}
            title="Thank you! Your report will be reviewed by the Telegram team."
          />
          <Button fullWidth onClick={() => onClose()}>
            Done
          </Button>
        </>
      )}
      {step.kind === 'error' && (
        <>
          <EmptyState compact tone="error" icon={<Warning size={24} />} title={step.message} />
          <Button fullWidth variant="secondary" onClick={() => onClose()}>
            Close
          </Button>
        </>
      )}
    </Dialog>
  );
}
