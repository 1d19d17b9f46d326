/** By the name that the world has for it; nothing where there is no such time zone. */
export function readTimezone(text: string | undefined): string | undefined {
  try {
    return Intl.DateTimeFormat('en', { timeZone: text }).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

/** What TZ names. Some systems set it to a file or to nothing, and mean the machine's own. */
export function machineTimezone(): string {
  const known = () => readTimezone(Intl.DateTimeFormat().resolvedOptions().timeZone)
  if (!known()) delete process.env.TZ
  return known() ?? 'UTC'
}
