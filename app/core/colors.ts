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

/** Changes every channel by this share: -0.1 is 10 % darker, 0.2 is 20 % lighter. */
export function ColorLuminance(colour: string, factor = 0): string {
  const shaded = channels(colour).map(c => Math.round(Math.min(Math.max(0, c + c * factor), 255)))
  return `#${shaded.map(c => c.toString(16).padStart(2, '0')).join('')}`
}

/** Relative luminance as WCAG defines it. */
function luminance(colour: string): number {
  const toLinear = (channel: number) => {
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }
  const [red, green, blue] = channels(colour).map(toLinear) as Channels
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** The contrast ratio of WCAG, from 1 to 21. */
export function contrast(color: string, otherColor: string): number {
  const [darker, lighter] = [luminance(color), luminance(otherColor)].sort((a, b) => a - b) as [number, number]
  return (lighter + 0.05) / (darker + 0.05)
}

/**
 * Returns white or near-black, whichever has more contrast with the background, or black on the few greys where neither
 * has enough.
 */
export function readableTextColor(background: string): string {
  const better = contrast(background, '#ffffff') > contrast(background, '#17202b') ? '#ffffff' : '#17202b'
  return contrast(background, better) < 4.5 ? '#000000' : better
}

const cardColor = '#ffffff'

/** Returns the colour itself if it has enough contrast on a card, otherwise a darker shade. */
export function readableOnCard(colour: string, minContrast = 4.5): string {
  let shade = colour
  while (contrast(shade, cardColor) < minContrast) shade = ColorLuminance(shade, -0.1)
  return shade
}

/**
 * Converts hexadecimal digits or "rgb()" to "#rrggbb". Returns undefined for all else, so that external input can't add
 * more than a colour to a style.
 */
export function safeColor(text: unknown): string | undefined {
  const colour = String(text)
  return /^(#?([\da-f]{3}){1,2}|rgba?\([\d., ]+\))$/i.test(colour) ? ColorLuminance(colour) : undefined
}
