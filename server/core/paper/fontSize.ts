/** In points: what can still be read, and fits on a page. */
export const fontSizeOf = (wanted = 10) => Math.min(30, Math.max(5, wanted))
