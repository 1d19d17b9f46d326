/** None is fine too. */
export const isEmailAddress = (text: string) => /^([^@\s]+@[^@\s.][^@\s]*\.[^@\s]*[^@\s.])?$/.test(text.trim())
