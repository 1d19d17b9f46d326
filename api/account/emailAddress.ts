/** Also true for an empty text. */
export const isEmailAddress = (text: string) => /^([^@\s]+@[^@\s.][^@\s]*\.[^@\s]*[^@\s.])?$/.test(text.trim())
