import type { Id } from '@api/common.ts'

/** The room location that a hotel's own QR code names. Printers of labels write its quotes with a backslash. */
export function placeOfCode(text: string): Id | undefined {
  try {
    return (JSON.parse(text.replace(/\\"/g, '"')) as { locationID?: Id } | null)?.locationID || undefined
  } catch {
    return undefined
  }
}
