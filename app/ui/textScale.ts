const defaultSizePx = 16
let scale: number | undefined

/**
 * Returns the text size that is set in the browser or the phone, as a factor of the normal size. For sizes that are
 * calculated in code.
 */
export const textScale = () =>
  (scale ??= (parseFloat(getComputedStyle(document.documentElement).fontSize) || defaultSizePx) / defaultSizePx)

/** Default size of the system font on an iPhone, which users can change. */
const defaultPhoneSizePx = 17

/** Applies the text size that the user has set on an iPhone. Pages only get it through this system font. */
export function followPhoneTextSize() {
  // Only on iPhones and iPads: on a Mac, the system font has a different size.
  if (!CSS.supports('-webkit-touch-callout', 'none') || !CSS.supports('font', '-apple-system-body')) return
  const probe = document.createElement('p')
  probe.style.font = '-apple-system-body'
  document.body.append(probe)
  const size = parseFloat(getComputedStyle(probe).fontSize)
  probe.remove()
  document.documentElement.style.fontSize = `${(100 * size) / defaultPhoneSizePx}%`
}
