import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from '../core/database.ts'
import { pictureFolder } from '../core/pictures.ts'
import { loginKey } from '../core/signIn.ts'
import { day, hour, unixNow } from '../core/time.ts'
import type { House } from './houses.ts'
import { drawName } from './names.ts'
import { createRandom } from './random.ts'
import { roles } from './roles.ts'

/** The same people in the same places every time; only the dates move with today. */
export function fillDemo(db: Database, dataDir: string, houses: House[], passwordHash: string) {
  const random = createRandom(20)
  const now = unixNow()
  const quorlIDs = houses.map((house, at) => addHouse(db, dataDir, house, now - (900 + 37 * at) * day))

  for (const { login, name, position, department, ...role } of roles) {
    const [givenName = '', surName = ''] = name.split(/ (.*)/)
    const own = quorlIDs.slice(...role.houses)
    const userID = insert(db, 'users', {
      ...{ login, name, givenName, surName, position, department },
      email: `${login}@harbour-hotels.example`,
      role: role.isExternal ? 'external' : '',
      homequorlID: own[0]!,
      lastChange: now,
      isDemo: 1,
      password: passwordHash,
      signsOn: role.signsOn ? 1 : 0,
    })
    const states = role.isExternal ? 'external,noNews,noIdeas,noHandbook,noMembers' : ''
    for (const quorlID of own) {
      insert(db, 'memberships', { quorlID, userID, states })
      joinGroups(db, quorlID, userID, role.isAdmin ? [department, 'Admin', 'MainAdmin'] : [department])
    }
  }
  const manager = db.get<{ ID: number }>("SELECT ID FROM users WHERE login = 'manager'")!

  const logins = new Set(roles.map(role => role.login))
  let hired = 0
  houses.forEach((house, at) => {
    const quorlID = quorlIDs[at]!
    for (let count = 0; count < house.staff; count++, hired++) {
      const { givenName, surName, gender } = drawName(random, hired)
      const name = `${givenName} ${surName}`
      const department = random.pick(house.departments)
      const isExternal = random.once(15)
      const userID = insert(db, 'users', {
        ...{ login: freeLogin(logins, name), name, givenName, surName, gender },
        position: random.pick(department.positions),
        department: department.name,
        role: isExternal ? 'external' : '',
        homequorlID: quorlID,
        lastLogin: random.once(8) ? null : now - random.below(21 * 24) * hour,
        lastChange: now,
      })
      insert(db, 'memberships', {
        ...{ quorlID, userID, managedBy: String(manager.ID) },
        states: isExternal ? 'external,noNews' : random.once(12) ? 'noTasks' : '',
        isActivated: random.once(20) ? '0' : '1',
      })
      joinGroups(db, quorlID, userID, [department.name])
      const second = random.pick(quorlIDs)
      if (random.once(8) && second !== quorlID) insert(db, 'memberships', { quorlID: second, userID })
    }
  })
}

function addHouse(db: Database, dataDir: string, house: House, createTime: number): number {
  const { name, language, mainColor, timezone, products, tmTools, wording, departments } = house
  const quorlID = insert(db, 'quorls', {
    ...{ name, language, mainColor, timezone, createTime, lastChange: createTime },
    products: JSON.stringify(products),
    tmTools: JSON.stringify(tmTools),
    globals: JSON.stringify({ wording }),
  })
  db.run('UPDATE quorls SET logo = ? WHERE ID = ?', writeLogo(dataDir, quorlID, mainColor), quorlID)
  for (const { name, color, tags } of departments) {
    insert(db, 'groups', { quorlID, name, meta: JSON.stringify({ color, tagList: JSON.stringify(tags) }) })
  }
  for (const name of ['Admin', 'MainAdmin']) insert(db, 'groups', { quorlID, name, isPublic: 0 })
  return quorlID
}

/** Table and columns are words of this file, never what somebody sent. */
function insert(db: Database, table: string, row: Record<string, string | number | null>): number {
  const columns = Object.keys(row)
  const places = columns.map(() => '?')
  const sql = `INSERT INTO ${table} (${columns.join()}) VALUES (${places.join()})`
  return Number(db.run(sql, ...Object.values(row)).lastInsertRowid)
}

const joinGroups = (db: Database, quorlID: number, userID: number, names: string[]) =>
  db.run(
    `INSERT INTO groupMembers (groupID, userID)
     SELECT ID, ? FROM groups WHERE quorlID = ? AND name IN (SELECT value FROM json_each(?))`,
    userID,
    quorlID,
    JSON.stringify(names),
  )

/** People sign in with their name; the second one of a name gets a number. */
function freeLogin(taken: Set<string>, name: string): string {
  const login = loginKey(name)
  let free = login
  for (let number = 2; taken.has(free); number++) free = `${login} ${number}`
  taken.add(free)
  return free
}

function writeLogo(dataDir: string, quorlID: number, color: string): string {
  const logo = `${pictureFolder}/quorls/${quorlID}.svg`
  mkdirSync(join(dataDir, pictureFolder, 'quorls'), { recursive: true })
  writeFileSync(
    join(dataDir, logo),
    `<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80" fill="none" stroke="#fff" stroke-width="5"
  stroke-linecap="round" stroke-linejoin="round"><rect width="80" height="80" rx="18" fill="#${color}" stroke="none"/>
  <path d="M18 24v34M18 50h44v8M62 50v-6a8 8 0 0 0-8-8H34v14"/><circle cx="26" cy="38" r="3" fill="#fff"/></svg>\n`,
  )
  return logo
}
