import { createHash, randomBytes } from 'node:crypto'

/** Long enough that nobody guesses it. */
export const randomSecret = () => randomBytes(32).toString('base64url')

/** The same for what has to consist of hexadecimal digits. */
export const randomHex = () => randomBytes(20).toString('hex')

/** What the database keeps of a random secret, so that a stolen copy opens nothing. Passwords need `hashPassword`. */
export const hashOf = (secret: string) => createHash('sha256').update(secret).digest('base64url')
