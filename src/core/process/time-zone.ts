/** Makes dates follow the system's time zone, which Node.js reads only once: the computer may have travelled since. */
export function followTimeZone(): void {
  // Changing the variable, if only in name, makes Node.js look for the zone again.
  if (process.env.TZ === undefined) delete process.env.TZ;
}
