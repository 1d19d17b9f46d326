const lower = 'abcdefghijklmnopqrstuvwxyz'
const upper = lower.toUpperCase()
const digits = '0123456789'
const special = '!@#$%&()+?><='
/**
 * Characters for generated passwords. Without those that are easily confused, such as 0 and O, because passwords are
 * read out or copied from paper.
 */
const unambiguous = (lower + upper + digits + digits).replace(/[0O1Il]/g, '')

function randomBelow(limit: number): number {
  const draw = new Uint32Array(1)
  // Numbers above the last multiple of `limit` would make the first characters more likely.
  const fairLimit = 2 ** 32 - (2 ** 32 % limit)
  let value: number
  do value = crypto.getRandomValues(draw)[0]!
  while (value >= fairLimit)
  return value % limit
}

export function randomText(length: number, alphabet: string): string {
  return Array.from({ length }, () => alphabet[randomBelow(alphabet.length)]).join('')
}

export function makeid(): string {
  return randomText(32, upper + lower + digits)
}

/** Returns a password of at least 8 characters, with an upper-case letter, a digit and one special character. */
export function generatePassword(length?: number): string {
  const size = length && length > 8 ? length : 8
  for (;;) {
    const text = randomText(size, unambiguous)
    const at = randomBelow(size)
    const password = text.slice(0, at) + randomText(1, special) + text.slice(at + 1)
    if (/[A-Z]/.test(password) && /\d/.test(password)) return password
  }
}
