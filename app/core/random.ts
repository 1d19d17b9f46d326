const lower = 'abcdefghijklmnopqrstuvwxyz'
const upper = lower.toUpperCase()
const digits = '0123456789'
const special = '!@#$%&()+?><='
/** Somebody reads a password out, or copies it from a slip of paper. */
const readable = (lower + upper + digits + digits).replace(/[0O1Il]/g, '')

function randomBelow(limit: number): number {
  const draw = new Uint32Array(1)
  // The numbers above the last whole multiple would make the first characters of an alphabet likelier.
  const fair = 2 ** 32 - (2 ** 32 % limit)
  let value: number
  do value = crypto.getRandomValues(draw)[0]!
  while (value >= fair)
  return value % limit
}

export function randomText(length: number, alphabet: string): string {
  return Array.from({ length }, () => alphabet[randomBelow(alphabet.length)]).join('')
}

export function makeid(): string {
  return randomText(32, upper + lower + digits)
}

/** At least 8 characters, with an upper-case letter, a digit and one special character. */
export function generatePassword(length?: number): string {
  const size = length && length > 8 ? length : 8
  for (;;) {
    const text = randomText(size, readable)
    const at = randomBelow(size)
    const password = text.slice(0, at) + randomText(1, special) + text.slice(at + 1)
    if (/[A-Z]/.test(password) && /\d/.test(password)) return password
  }
}
