/** The workspaces that the user has deleted or left, or is about to. */
const departures = new Set<string>();

/** Sends a request that ends the user's own place in a workspace. */
export async function depart<Result>(organizationId: string, send: () => Promise<Result>): Promise<Result> {
  departures.add(organizationId);
  try {
    return await send();
  } catch (error) {
    departures.delete(organizationId);
    throw error;
  }
}

/** To be asked when a workspace is gone: whether that was the user's own wish. */
export const settleDeparture = (organizationId: string): boolean => departures.delete(organizationId);
