import type { TFontDictionary } from 'pdfmake/interfaces.js'
import { fileURLToPath } from 'node:url'

const file = (address: string) => fileURLToPath(import.meta.resolve(address))
const dejaVu = (name: string) => file(`dejavu-fonts-ttf/ttf/DejaVuSansCondensed${name}.ttf`)
const emoji = file('@expo-google-fonts/noto-emoji/400Regular/NotoEmoji_400Regular.ttf')
const noto = (name: string) => file(`@expo-google-fonts/noto-sans-sc/${name}/NotoSansSC_${name}.ttf`)

/** A font's file is read when a text needs it. */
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

/** What the usual font lacks: pictures, with what joins and colours them, and Han, Kana and their punctuation. */
const pictures = /\p{Emoji_Presentation}(?:\p{Emoji_Presentation}|\u200d|\ufe0f)*/u
const eastern = /[\u2e80-\u9fff\uf900-\ufaff\ufe30-\ufe4f\uff00-\uffef\u{20000}-\u{3ffff}]+/u
const others = new RegExp(`(${pictures.source}|${eastern.source})`, 'u')

const fontOf = (text: string) => (pictures.test(text) ? 'Emoji' : eastern.test(text) ? 'Noto' : undefined)

/** A part of a text with a style of its own. */
export type Run = string | { text: string; font?: string }

/** A text in pieces of one font each. */
export function byScript(run: Run): Run[] {
  const { text, ...style } = typeof run === 'string' ? { text: run } : run
  if (!others.test(text)) return [run]
  const pieces = text.split(others).filter(Boolean)
  return pieces.map(piece => ({ ...style, text: piece, font: fontOf(piece) }))
}
