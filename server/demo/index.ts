import { randomInt } from 'node:crypto'
import type { Database } from '../core/database.ts'
import { hashPassword, passwordMatches, setPassword } from '../core/passwords.ts'
import type { Settings } from '../settings.ts'
import { fillDemo } from './fill.ts'
import { largeChain, smallGroup } from './houses.ts'
import { roles } from './roles.ts'

/** Fills an empty database, and tells in words how to sign in. */
export async function prepareDemo(db: Database, settings: Settings): Promise<string> {
  const { demo, dataDir } = settings
  const isEmpty = !db.get('SELECT 1 FROM quorls')
  let password = settings.demoPassword

  if (isEmpty && demo !== 'none') {
    password ??= drawPassword()
    const hash = await hashPassword(password)
    const houses = demo === 'large' ? largeChain(5000 - roles.length) : smallGroup
    db.transaction(() => fillDemo(db, dataDir, houses, hash))
  } else if (password) {
    await changePassword(db, password)
  }

  const logins = db.all<{ login: string }>('SELECT login FROM users WHERE isDemo = 1 ORDER BY ID')
  if (!logins.length) return isEmpty ? 'Nobody can sign in yet: the data folder is empty.' : ''
  return [
    `Sign in as  ${logins.map(({ login }) => login).join(', ')}`,
    `Password    ${password ?? 'as shown at the first start; DEMO_PASSWORD sets a new one'}`,
  ].join('\n')
}

async function changePassword(db: Database, password: string) {
  const people = db.all<{ ID: number; password: string }>('SELECT ID, password FROM users WHERE isDemo = 1')
  const [hash, ...others] = new Set(people.map(person => person.password))
  if (!hash || (!others.length && (await passwordMatches(password, hash)))) return
  const newHash = await hashPassword(password)
  db.transaction(() => people.forEach(({ ID }) => setPassword(db, ID, newHash)))
}

const words =
  'amber anchor apple autumn bamboo basket beacon berry birch blanket breeze bridge butter candle canyon castle cedar cherry clover cobalt comet copper coral cotton crystal daisy desert dolphin eagle ember falcon feather fern forest garden ginger glacier granite harbour hazel honey island ivory jasmine jungle kettle lagoon lantern lavender lemon lilac linen lobster maple marble meadow melon mint mirror moss mountain nutmeg oasis olive orange orchard otter oyster paper pebble pepper pillow planet plum pocket prairie quartz rabbit ribbon river rocket saddle saffron sailor sandal shadow silver sparrow summer sunset teapot thunder tiger timber tulip valley velvet violet walnut willow window winter'.split(
    ' ',
  )

const drawPassword = () =>
  [...Array.from({ length: 3 }, () => words[randomInt(words.length)]), randomInt(1000, 10_000)].join('-')
