/** What holds text; spaces to the sides, gaps, lines and corners stay as they are. */
const grows = new RegExp(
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
const thinnest = 4

/** Sizes are written in pixels, as they are drawn, and grow with the text size that people set in their browser or phone. */
export const growingSizes = {
  postcssPlugin: 'growing-sizes',
  Declaration(declaration: { prop: string; value: string }) {
    if (!grows.test(declaration.prop)) return
    declaration.value = declaration.value.replace(/(?<![\w.-])(-?[\d.]+)px\b/g, (size, pixels: string) =>
      Math.abs(Number(pixels)) < thinnest ? size : `${Number(pixels) / 16}rem`,
    )
  },
}
