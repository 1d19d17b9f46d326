/** Older programs write in the alphabet of their country. */
export function decode(file: Buffer, olderCharset = 'windows-1252'): string {
  if (file[0] === 0xff && file[1] === 0xfe) return new TextDecoder('utf-16le').decode(file)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(file)
  } catch {
    return new TextDecoder(olderCharset).decode(file)
  }
}
