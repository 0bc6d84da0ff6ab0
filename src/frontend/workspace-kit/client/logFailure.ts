import { errorName } from '../../../shared/error-text';
import { rendererLog } from '../../foundation/observability';

/** Runs a command; its failure is logged under the message, by name only, and thrown on. */
export async function logFailure<Result>(message: string, command: () => Promise<Result>): Promise<Result> {
  try {
    return await command();
  } catch (error) {
    rendererLog.error(message, { errorName: errorName(error) });
    throw error;
  }
}
