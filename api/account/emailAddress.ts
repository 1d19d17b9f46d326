/** Mail programs read these characters as part of a list or a name. A comma may be a mistyped dot. */
const reservedCharacters = /[,;:<>()[\]\\"]/

/** Also true for an empty text. */
export function isEmailAddress(text: string): boolean {
  if (reservedCharacters.test(text)) return false
  return /^([^@\s]+@([^@\s.]+\.)+[^@\s.]+)?$/.test(text.trim())
}
