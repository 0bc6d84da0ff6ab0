/**
 * Both maps go from a constant's name to its value as JSON text.
 */
export function readBuildDefines(): {
  pageDefines: Record<string, string>;
  mainDefines: Record<string, string>;
};
