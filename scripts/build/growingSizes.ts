/** CSS properties that grow with the user's text size. Horizontal spacing, gaps, lines and corners keep their size. */
const growingProperties = new RegExp(
  [
    'font|font-size|line-height',
    '(min-|max-)?(width|height)|contain-intrinsic-(size|height)',
    'flex|flex-basis|grid-(template|auto)-(columns|rows)',
    'top|bottom|padding-(top|bottom)',
    '--(top-bar|column|names|tabs)',
  ]
    .map(names => `^(${names})$`)
    .join('|'),
)
const minPixels = 4

/**
 * Converts sizes from pixels to `rem`, so that they grow with the text size that users set in their browser or phone.
 */
export const growingSizes = {
  postcssPlugin: 'growing-sizes',
  Declaration(declaration: { prop: string; value: string }) {
    if (!growingProperties.test(declaration.prop)) return
    declaration.value = declaration.value.replace(/(?<![\w.-])(-?[\d.]+)px\b/g, (size, pixels: string) =>
      Math.abs(Number(pixels)) < minPixels ? size : `${Number(pixels) / 16}rem`,
    )
  },
}
