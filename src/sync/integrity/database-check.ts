import { type Db, isCorruptDatabaseError, runQuickCheck } from '../../services/sqlite';

const MAX_FINDINGS_LENGTH = 1_000;

export interface DatabaseCheck {
  corrupt: boolean;
  /** What the check found, in one text. */
  findings: string;
}

/** Asks SQLite whether the file is sound. A check that cannot run proves no damage unless its error says so. */
export function checkDatabase(db: Db, quickCheck: (db: Db) => string[] = runQuickCheck): DatabaseCheck {
  try {
    const lines = quickCheck(db);
    const corrupt = lines.length !== 1 || lines[0]?.toLowerCase() !== 'ok';
    return { corrupt, findings: lines.join('; ').slice(0, MAX_FINDINGS_LENGTH) };
  } catch (error) {
    const findings = String((error as Error).message ?? error).slice(0, MAX_FINDINGS_LENGTH);
    return { corrupt: isCorruptDatabaseError(error), findings };
  }
}
