/** A number as it is stored and travels, with a point; older ones have a comma. What is empty holds none. */
export function storedNumber(text: unknown): number | undefined {
  const written = String(text ?? '').trim()
  return written ? Number(written.replace(',', '.')) : undefined
}

/** "81%", "81 %" or "%81", as the language has it. */
export const percentText = (percent: number, locale: string): string =>
  (percent / 100).toLocaleString(locale || 'en', { style: 'percent' })
