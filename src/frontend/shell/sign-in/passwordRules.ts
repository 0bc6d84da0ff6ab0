interface PasswordRule {
  id: string;
  /** Completes "Password must include". */
  label: string;
  shortLabel: string;
  pattern: RegExp;
}

/** The user pool's requirements for a Zulvo password. */
export const PASSWORD_RULES: readonly PasswordRule[] = [
  { id: 'minLength', label: 'at least 8 characters', shortLabel: '8+ characters', pattern: /.{8}/s },
  { id: 'uppercase', label: 'an uppercase letter', shortLabel: 'Uppercase', pattern: /[A-Z]/ },
  { id: 'lowercase', label: 'a lowercase letter', shortLabel: 'Lowercase', pattern: /[a-z]/ },
  { id: 'digit', label: 'a number', shortLabel: 'Number', pattern: /[0-9]/ },
  { id: 'symbol', label: 'a symbol', shortLabel: 'Symbol', pattern: /[^A-Za-z0-9]/ },
];

export const PASSWORD_MISMATCH_MESSAGE = 'Passwords do not match.';

export function isPasswordValid(password: string): boolean {
  return PASSWORD_RULES.every(({ pattern }) => pattern.test(password));
}

/** Lists the rules that a password violates; null if there are none. */
export function passwordPolicyMessage(password: string): string | null {
  const missing = PASSWORD_RULES.filter(({ pattern }) => !pattern.test(password)).map(({ label }) => label);
  return missing.length > 0 ? `Password must include ${missing.join(', ')}.` : null;
}

/** The error in a new password or its confirmation; null if both are valid. */
export function newPasswordProblem(password: string, confirmation: string): string | null {
  return passwordPolicyMessage(password) ?? (password === confirmation ? null : PASSWORD_MISMATCH_MESSAGE);
}
