/** Returns the font size of a document in points, limited to sizes that are readable and fit on a page. */
export const fontSizeOf = (wanted = 10) => Math.min(30, Math.max(5, wanted))
