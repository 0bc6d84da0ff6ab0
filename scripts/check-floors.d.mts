/**
 * Types the import check's plain JavaScript functions for TypeScript callers.
 */
export function mayImport(from: string, target: string, typeOnly: boolean): boolean;
export function importsOf(text: string): Array<{ target: string; typeOnly: boolean }>;
