/** One function that calls all of them, in their order: what a service returns for everything that it started. */
export function undoAll(undos: readonly (() => void)[]): () => void {
  return () => {
    for (const undo of undos) undo();
  };
}
