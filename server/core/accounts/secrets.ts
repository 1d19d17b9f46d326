import { createHash, randomBytes } from 'node:crypto'

/** Random text that can't be guessed (256 bits). */
export const randomSecret = () => randomBytes(32).toString('base64url')

/** Like `randomSecret()`, but in hexadecimal digits (160 bits). */
export const randomHex = () => randomBytes(20).toString('hex')

/**
 * Hash of a random secret. Only this is stored, so a stolen database doesn't reveal the secret. Passwords need
 * `hashPassword()`.
 */
export const hashOf = (secret: string) => createHash('sha256').update(secret).digest('base64url')
