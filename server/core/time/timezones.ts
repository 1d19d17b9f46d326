/** Returns the official name of a time zone, or undefined if there is none. */
export function parseTimezone(text: string | undefined): string | undefined {
  try {
    return Intl.DateTimeFormat('en', { timeZone: text }).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

/**
 * The time zone in the variable TZ, else the machine's own. Some systems set TZ to a file or to nothing, which is
 * ignored.
 */
export function machineTimezone(): string {
  const readCurrent = () => parseTimezone(Intl.DateTimeFormat().resolvedOptions().timeZone)
  if (!readCurrent()) delete process.env.TZ
  return readCurrent() ?? 'UTC'
}
