import { foldWords } from '../../../api/texts/words.ts'
import type { FastifyInstance } from 'fastify'
import { inTurns } from '../aside/turns.ts'
import type { Database } from '../data/database.ts'
import { createAttempts, type Wait } from './attempts.ts'
import { isKnownDevice } from './knownDevices.ts'
import { nobodysHash, passwordMatches } from './passwords.ts'
import { worksSomewhere } from './sessions.ts'

export interface Credentials {
  name: string
  password: string
  /** Where the request comes from. */
  address: string
  /** What the device calls itself. */
  deviceID: string
}

/** People write their name as they like: "Anna  Berg" is "anna berg". */
const loginKey = (name: string) => name.normalize('NFKC').trim().replace(/\s+/g, ' ').toLowerCase()

const wordsOf = (login: string) => foldWords(login).join(' ')

/** SQL for a row of "users", to be compared with folded words: what she is called where her login doesn't say so. */
const otherName = 'lower(name) != login AND folded(name)'

/**
 * People sign in with their name; the second one of a name gets a number, also where only accents tell them apart, or where
 * the first one was called otherwise when she came.
 */
export function freeLogin(db: Database, name: string): { login: string; loginWords: string } {
  const isSecond = !!db.get(`SELECT 1 FROM users WHERE ${otherName} = ?`, wordsOf(name))
  for (let number = isSecond ? 2 : 1; ; number++) {
    const login = loginKey(name) + (number > 1 ? ` ${number}` : '')
    const loginWords = wordsOf(login)
    if (!db.get('SELECT 1 FROM users WHERE login = ? OR loginWords = ?', login, loginWords))
      return { login, loginWords }
  }
}

/** Some write "Mueller" for Müller, and some their family name first. */
const withoutUmlauts = "replace(replace(replace(loginWords, 'ae', 'a'), 'oe', 'o'), 'ue', 'u')"
const orders = ([first = '', ...others]: string[]) => [
  [first, ...others],
  [...others, first],
  [...others.slice(-1), first, ...others.slice(0, -1)],
]

/** Whose login somebody has typed. Not each keyboard has all letters and signs: without them it means the only one. */
export function meantLogin(db: Database, name: string): string {
  const login = loginKey(name)
  if (db.get(`SELECT 1 FROM users WHERE login = ? AND ${worksSomewhere}`, login)) return login
  const called = (column: string, names: string[]) =>
    db.all<{ login: string; hasNumber: 0 | 1 }>(
      `SELECT login, loginWords GLOB ? || ' [0-9]*' AS hasNumber FROM users
       WHERE ${column} IN (SELECT value FROM json_each(?)) AND ${worksSomewhere} ORDER BY hasNumber LIMIT 2`,
      wordsOf(login),
      JSON.stringify(names),
    )
  let alike = called('loginWords', [wordsOf(login)])
  // She may be called otherwise now, or have come after a namesake who has left. To fold everybody's name takes long.
  if (!alike.length) alike = called(otherName, [wordsOf(login)])
  if (!alike.length) {
    const names = orders(foldWords(login)).map(words => words.join(' ').replace(/([aou])e/g, '$1'))
    alike = called(withoutUmlauts, names)
  }
  const [first, second] = alike
  // Of namesakes, the later ones have a number to type after this name.
  return first && first.hasNumber !== second?.hasNumber ? first.login : login
}

/**
 * Checks names and passwords, and slows down whoever guesses them. A whole hotel can share an address, so no rule goes
 * by the address alone: one device that guesses would keep everybody else out.
 */
export function createSignIn({ db, log }: FastifyInstance, wait: Wait) {
  // The first rule protects one person and holds up only those who try her name from there. The second one meets a
  // device that tries many names.
  const atName = createAttempts({ free: 3, longest: 5000, waiting: 5 }, wait)
  const atDevice = createAttempts({ free: 50, longest: 1000, waiting: 50 }, wait)
  // A device can call itself anything, so all that are unknown at an address wait in one line as well. Only one of them
  // is let in at a time, by turns of the addresses: neither phones that are known nor others that are new wait for a crowd.
  const atDoor = createAttempts({ free: Infinity, longest: 0, waiting: 30 }, wait)
  const oneStranger = inTurns(1)

  /** Gives the person's id. `signsOn`: the password is given to the identity provider, not to the app. */
  return async function signIn(credentials: Credentials, signsOn = false): Promise<number | undefined> {
    const { password, address, deviceID } = credentials
    const login = meantLogin(db, credentials.name)
    // Where she has signed in before, nobody else's attempts hold her up.
    const isKnown = isKnownDevice(db, login, deviceID)
    const source = isKnown ? `device ${deviceID} ${login}` : `${address} ${login}`
    let userID: number | undefined

    async function check() {
      const person = db.get<{ ID: number; password: string | null }>(
        `SELECT ID, password FROM users WHERE login = ? AND signsOn = ? AND ${worksSomewhere}`,
        login,
        Number(signsOn),
      )
      const hash = person?.password ?? nobodysHash()
      const matches = await passwordMatches(password, hash, isKnown ? deviceID : undefined)
      if (matches) userID = person?.ID
      // Never the name as it was typed: it may be the password.
      else log.warn({ userID: person?.ID, address }, 'A sign-in failed')
      return matches
    }

    const matches = await atName.attempt(source, () =>
      isKnown
        ? check()
        : atDevice.attempt(`${address} ${deviceID}`, () => atDoor.attempt(address, () => oneStranger(check, address))),
    )
    if (matches) atName.forget(source)
    return userID
  }
}

export type SignIn = ReturnType<typeof createSignIn>
