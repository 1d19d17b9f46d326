import { ColorLuminance, contrast, readableTextColor, safeColor } from '@/core/colors.ts'

const card = '#ffffff'

/** The colour itself where it can be read on a card, otherwise as much darker as it takes. */
export function readableOnCard(colour: string): string {
  let shade = colour
  while (contrast(shade, card) < 4.5) shade = ColorLuminance(shade, -0.1)
  return shade
}

/** Colours the app in the quorl's colour, given as six hexadecimal digits. */
export function setQuorlColorCss(hex: string | undefined) {
  const colour = safeColor(hex)
  if (!colour) return
  const style = document.documentElement.style
  style.setProperty('--q-primary', colour)
  style.setProperty('--on-primary', readableTextColor(colour))
  style.setProperty('--primary-text', readableOnCard(colour))
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', colour)
}
