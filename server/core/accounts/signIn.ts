import { foldWords } from '../../../api/texts/words.ts'
import type { FastifyInstance } from 'fastify'
import { createFairQueue } from '../concurrency/fairQueue.ts'
import type { Database } from '../data/database.ts'
import { createAttempts, type Wait } from './attempts.ts'
import { isKnownDevice } from './knownDevices.ts'
import { dummyHash, passwordMatches } from './passwords.ts'
import { isActiveUserSql } from './sessions.ts'

export interface Credentials {
  name: string
  password: string
  /** IP address of the request. */
  address: string
  /** Device ID, chosen by the client. */
  deviceID: string
  /** Accepts only users of the identity provider, instead of those who sign in to the app itself. */
  isSingleSignOn?: boolean
}

/** Ignores case and extra spaces: "Anna  Berg" becomes "anna berg". */
const loginKey = (name: string) => name.normalize('NFKC').trim().replace(/\s+/g, ' ').toLowerCase()

const foldLogin = (login: string) => foldWords(login).join(' ')

/**
 * Begins an SQL condition on a row of `users`; append a comparison with folded words. It compares the user's name if
 * that differs from their login.
 */
const otherNameSql = 'lower(name) != login AND folded(name)'

/**
 * Returns an unused login for a new user: the name, with a number if it is taken. A name is also taken if it differs
 * only in accents, or if a user with another login has this name now.
 */
export function unusedLogin(db: Database, name: string): { login: string; loginWords: string } {
  const isSecond = !!db.get(`SELECT 1 FROM users WHERE ${otherNameSql} = ?`, foldLogin(name))
  for (let number = isSecond ? 2 : 1; ; number++) {
    const login = loginKey(name) + (number > 1 ? ` ${number}` : '')
    const loginWords = foldLogin(login)
    if (!db.get('SELECT 1 FROM users WHERE login = ? OR loginWords = ?', login, loginWords))
      return { login, loginWords }
  }
}

/** These find users who type "Mueller" instead of "Müller". */
const withoutUmlautsSql = "replace(replace(replace(loginWords, 'ae', 'a'), 'oe', 'o'), 'ue', 'u')"
const removeUmlauts = (text: string) => text.replace(/([aou])e/g, '$1')

/** Returns the orders in which users type their names: for "Anna Maria Berg" also "Maria Berg Anna", "Berg Anna Maria". */
const wordOrders = ([firstWord = '', ...otherWords]: string[]) => [
  [firstWord, ...otherWords],
  [...otherWords, firstWord],
  [...otherWords.slice(-1), firstWord, ...otherWords.slice(0, -1)],
]

/**
 * Finds the login that a user meant. Without an exact match, accents, umlauts and word order are ignored, if only one
 * user fits.
 */
export function resolveLogin(db: Database, name: string): string {
  const login = loginKey(name)
  if (db.get(`SELECT 1 FROM users WHERE login = ? AND ${isActiveUserSql}`, login)) return login
  const findByName = (column: string, names: string[]) =>
    db.all<{ login: string; hasNumber: 0 | 1 }>(
      `SELECT login, loginWords GLOB ? || ' [0-9]*' AS hasNumber FROM users
       WHERE ${column} IN (SELECT value FROM json_each(?)) AND ${isActiveUserSql} ORDER BY hasNumber LIMIT 2`,
      foldLogin(login),
      JSON.stringify(names),
    )
  let candidates = findByName('loginWords', [foldLogin(login)])
  // The user may have been renamed, or have a number in their login because they share the name of a former user.
  // Search by name only if no login matches, since this folds the names of all users.
  if (!candidates.length) candidates = findByName(otherNameSql, [foldLogin(login)])
  if (!candidates.length) {
    const names = wordOrders(foldWords(login)).map(words => removeUmlauts(words.join(' ')))
    candidates = findByName(withoutUmlautsSql, names)
  }
  const [first, second] = candidates
  if (!first) return login
  // Several users can have the same name. Only the login of the first one has no number, so a name without a number
  // means this user.
  const isUnique = first.hasNumber !== second?.hasNumber
  return isUnique ? first.login : login
}

/**
 * Checks names and passwords, and slows down guessing. A whole hotel can share an IP address, so no limit depends on
 * the address alone: one attacker would lock out everyone else.
 */
export function createSignIn({ db, log }: FastifyInstance, wait: Wait) {
  // `nameAttempts` protects one user, and only delays attempts on this user from the same source. `deviceAttempts`
  // stops a device that tries many names.
  const nameAttempts = createAttempts({ freeFailures: 3, maxDelayMs: 5000, maxQueued: 5 }, wait)
  const deviceAttempts = createAttempts({ freeFailures: 50, maxDelayMs: 1000, maxQueued: 50 }, wait)
  // A client can invent device IDs, so all unknown devices of an address also share a limit. `unknownDeviceQueue`
  // checks one of them at a time and alternates between addresses. So an attack delays neither known devices nor new
  // ones at other addresses.
  const unknownDeviceAttempts = createAttempts({ freeFailures: Infinity, maxDelayMs: 0, maxQueued: 30 }, wait)
  const unknownDeviceQueue = createFairQueue(1)

  /** Returns the user's ID, or undefined if the credentials are wrong. */
  return async function signIn(credentials: Credentials): Promise<number | undefined> {
    const { password, address, deviceID, isSingleSignOn = false } = credentials
    const login = resolveLogin(db, credentials.name)
    // On a device where the user has signed in before, other people's attempts don't delay them.
    const isKnown = isKnownDevice(db, login, deviceID)
    const source = isKnown ? `device ${deviceID} ${login}` : `${address} ${login}`
    let userID: number | undefined

    async function checkPassword(): Promise<boolean> {
      const person = db.get<{ ID: number; password: string | null }>(
        `SELECT ID, password FROM users WHERE login = ? AND signsOn = ? AND ${isActiveUserSql}`,
        login,
        Number(isSingleSignOn),
      )
      const hash = person?.password ?? dummyHash()
      const matches = await passwordMatches(password, hash, isKnown ? deviceID : undefined)
      if (matches) userID = person?.ID
      // Don't log the name as typed: it may be the password.
      else log.warn({ userID: person?.ID, address }, 'A sign-in failed')
      return matches
    }
    const checkOnUnknownDevice = () =>
      deviceAttempts.attempt(`${address} ${deviceID}`, () =>
        unknownDeviceAttempts.attempt(address, () => unknownDeviceQueue(checkPassword, address)),
      )

    const matches = await nameAttempts.attempt(source, isKnown ? checkPassword : checkOnUnknownDevice)
    if (matches) nameAttempts.forget(source)
    return userID
  }
}

export type SignIn = ReturnType<typeof createSignIn>
