import { closeHistory } from 'prosemirror-history';
import type { Transaction } from 'prosemirror-state';

/**
 * Decides what Undo takes back at once. The history joins all changes that quickly follow each other; only letters that
 * are typed, or erased, one by one may stay together.
 */
export class UndoSteps {
  /** How much the last change has taken away and added. */
  private removed = 0;
  private added = 0;
  /** The word that an input method is composing. It changes as a whole, but counts as typed. */
  private composition?: number;

  /** Must see every transaction before it is applied. */
  separate(transaction: Transaction): Transaction {
    const composition: number | undefined = transaction.getMeta('composition');
    const isComposedOn = composition !== undefined && composition === this.composition;
    if (!transaction.docChanged || isComposedOn) return transaction;
    this.composition = composition;

    const [hadAdded, hadRemoved] = [this.added, this.removed];
    this.added = this.removed = 0;
    for (const map of transaction.mapping.maps) {
      map.forEach((oldStart, oldEnd, newStart, newEnd) => {
        this.removed += oldEnd - oldStart;
        this.added += newEnd - newStart;
      });
    }
    const isErasing = this.removed > 0 && hadRemoved === 0;
    const isWhole = Math.max(this.removed, this.added, hadAdded) > 1;
    return isErasing || isWhole ? closeHistory(transaction) : transaction;
  }
}
