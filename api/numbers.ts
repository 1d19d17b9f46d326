/** Parses a stored number: new ones have a decimal point, old ones a comma. Returns undefined if it is empty. */
export function parseStoredNumber(text: unknown): number | undefined {
  const trimmed = String(text ?? '').trim()
  return trimmed ? Number(trimmed.replace(',', '.')) : undefined
}

/** Formats a percentage for a locale: "81%", "81 %" or "%81". */
export const formatPercent = (percent: number, locale: string): string =>
  (percent / 100).toLocaleString(locale || 'en', { style: 'percent' })
