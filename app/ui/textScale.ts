const usual = 16
let scale: number | undefined

/** How much larger than usual text is, by the setting of the browser or the phone: for sizes that are reckoned here. */
export const textScale = () =>
  (scale ??= (parseFloat(getComputedStyle(document.documentElement).fontSize) || usual) / usual)

/** Of the font that people set a size for on their iPhone. */
const usualOnPhones = 17

/** An iPhone tells the text size that people have set only to pages that ask for it. */
export function followPhoneTextSize() {
  // On a Mac, that font has another size.
  if (!CSS.supports('-webkit-touch-callout', 'none') || !CSS.supports('font', '-apple-system-body')) return
  const probe = document.createElement('p')
  probe.style.font = '-apple-system-body'
  document.body.append(probe)
  const size = parseFloat(getComputedStyle(probe).fontSize)
  probe.remove()
  document.documentElement.style.fontSize = `${(100 * size) / usualOnPhones}%`
}
