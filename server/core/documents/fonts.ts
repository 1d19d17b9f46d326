import type { TFontDictionary } from 'pdfmake/interfaces.js'
import { fileURLToPath } from 'node:url'

const file = (address: string) => fileURLToPath(import.meta.resolve(address))
const dejaVu = (name: string) => file(`dejavu-fonts-ttf/ttf/DejaVuSansCondensed${name}.ttf`)
const emoji = file('@expo-google-fonts/noto-emoji/400Regular/NotoEmoji_400Regular.ttf')
const noto = (name: string) => file(`@expo-google-fonts/noto-sans-sc/${name}/NotoSansSC_${name}.ttf`)

/** A font file is only read when a text needs it. */
export const fonts: TFontDictionary = {
  DejaVu: {
    normal: dejaVu(''),
    bold: dejaVu('-Bold'),
    italics: dejaVu('-Oblique'),
    bolditalics: dejaVu('-BoldOblique'),
  },
  Noto: {
    normal: noto('400Regular'),
    bold: noto('700Bold'),
    italics: noto('400Regular'),
    bolditalics: noto('700Bold'),
  },
  Emoji: { normal: emoji, bold: emoji, italics: emoji, bolditalics: emoji },
}

/**
 * Characters that the default font lacks: emoji with their joiners, and Chinese and Japanese characters with their
 * punctuation.
 */
const emojiPattern = /\p{Emoji_Presentation}(?:\p{Emoji_Presentation}|\u200d|\ufe0f)*/u
const cjkPattern = /[\u2e80-\u9fff\uf900-\ufaff\ufe30-\ufe4f\uff00-\uffef\u{20000}-\u{3ffff}]+/u
const otherFonts = new RegExp(`(${emojiPattern.source}|${cjkPattern.source})`, 'u')

/** Returns the font for a text in one script. Undefined for the default font. */
function fontOf(text: string): string | undefined {
  if (emojiPattern.test(text)) return 'Emoji'
  if (cjkPattern.test(text)) return 'Noto'
  return undefined
}

/** Part of a text with its own style. */
export type TextRun = string | { text: string; font?: string }

/** Splits a text so that each part needs only one font. */
export function splitByFont(run: TextRun): TextRun[] {
  const { text, ...style } = typeof run === 'string' ? { text: run } : run
  if (!otherFonts.test(text)) return [run]
  const parts = text.split(otherFonts).filter(Boolean)
  return parts.map(part => ({ ...style, text: part, font: fontOf(part) }))
}
