const legacyCharsets: Record<string, string> = {
  bg: 'windows-1251',
  bs: 'windows-1250',
  cs: 'windows-1250',
  el: 'windows-1253',
  et: 'windows-1257',
  hr: 'windows-1250',
  hu: 'windows-1250',
  ja: 'shift_jis',
  lt: 'windows-1257',
  pl: 'windows-1250',
  ro: 'windows-1250',
  ru: 'windows-1251',
  sk: 'windows-1250',
  sr: 'windows-1250',
  tr: 'windows-1254',
  uk: 'windows-1251',
  zh_CN: 'gb18030',
  zh_TW: 'big5',
}

/**
 * Returns the charset that programs without Unicode use for the first of these languages. English is skipped: any
 * charset has its letters, and a new hotel may not have another language yet.
 */
export function legacyCharset(...languages: string[]) {
  const language = languages.find(id => id && !id.startsWith('en')) ?? ''
  return legacyCharsets[language.slice(0, 5)] ?? legacyCharsets[language.slice(0, 2)] ?? 'windows-1252'
}

/** Decodes a text in UTF-8 or UTF-16. Returns undefined if the file has another encoding. */
export function decodeUnicode(file: Buffer): string | undefined {
  if (file[0] === 0xff && file[1] === 0xfe) return new TextDecoder('utf-16le').decode(file)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(file)
  } catch {
    return undefined
  }
}

export const decode = (file: Buffer, charset = legacyCharset()): string =>
  decodeUnicode(file) ?? new TextDecoder(charset).decode(file)
