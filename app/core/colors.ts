type Channels = [red: number, green: number, blue: number]

function channels(colour: string): Channels {
  if (colour.startsWith('rgb')) {
    const [red = 0, green = 0, blue = 0] = (colour.match(/[\d.]+/g) ?? []).map(Number)
    return [red, green, blue]
  }
  let digits = colour.replace(/[^\da-f]/gi, '')
  if (digits.length < 6) digits = digits.slice(0, 3).replace(/./g, '$&$&')
  const value = Number.parseInt(digits.slice(0, 6).padEnd(6, '0'), 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

/** Every channel changed by its share: -0.1 is 10 % darker, 0.2 is 20 % lighter. */
export function ColorLuminance(colour: string, factor = 0): string {
  const shaded = channels(colour).map(c => Math.round(Math.min(Math.max(0, c + c * factor), 255)))
  return `#${shaded.map(c => c.toString(16).padStart(2, '0')).join('')}`
}

/** Relative luminance as WCAG defines it. */
function luminance(colour: string): number {
  const [red, green, blue] = channels(colour).map(c =>
    c / 255 <= 0.04045 ? c / 255 / 12.92 : ((c / 255 + 0.055) / 1.055) ** 2.4,
  ) as Channels
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** The contrast ratio of WCAG, from 1 to 21. */
export function contrast(one: string, other: string): number {
  const [darker, lighter] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number]
  return (lighter + 0.05) / (darker + 0.05)
}

/** White or near-black, whichever reads better on the background; black on the few greys where neither is enough. */
export function readableTextColor(background: string): string {
  const better = contrast(background, '#ffffff') > contrast(background, '#17202b') ? '#ffffff' : '#17202b'
  return contrast(background, better) < 4.5 ? '#000000' : better
}

const card = '#ffffff'

/** The colour itself where it stands out on a card as much as text does, otherwise as much darker as it takes. */
export function readableOnCard(colour: string, least = 4.5): string {
  let shade = colour
  while (contrast(shade, card) < least) shade = ColorLuminance(shade, -0.1)
  return shade
}

/** "#rrggbb" for hexadecimal digits or "rgb()", so that a text from outside can't bring more than a colour into a style. */
export function safeColor(text: unknown): string | undefined {
  const colour = String(text)
  return /^(#?([\da-f]{3}){1,2}|rgba?\([\d., ]+\))$/i.test(colour) ? ColorLuminance(colour) : undefined
}
