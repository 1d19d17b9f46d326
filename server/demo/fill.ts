import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from '../core/database.ts'
import { pictureFolder } from '../core/pictures.ts'
import { freeLogin } from '../core/signIn.ts'
import { day, hour, unixNow } from '../core/time.ts'
import { grant, ofEveryMember } from '../core/usualRights.ts'
import { duties, type Duty } from './duties.ts'
import type { Department, House } from './houses.ts'
import { drawName } from './names.ts'
import { createRandom, type Random } from './random.ts'
import { roles } from './roles.ts'
import { plantTrees, wordsOf } from './trees.ts'

interface Place extends House {
  quorlID: number
  /** Group ids by name. */
  groups: Record<string, number>
}

/** The same people in the same places every time; only the dates move with today. */
export function fillDemo(db: Database, dataDir: string, houses: House[], passwordHash: string) {
  const random = createRandom(20)
  const now = unixNow()
  const places = houses.map((house, at) => addHouse(db, dataDir, house, now - (900 + 37 * at) * day))

  for (const [at, { login, name, position, duty, ...role }] of roles.entries()) {
    const [givenName = '', surName = ''] = name.split(/ (.*)/)
    const own = places.slice(...role.houses)
    const userID = insert(db, 'users', {
      login,
      name,
      givenName,
      surName,
      position,
      department: departmentFor(own[0]!, duty).name,
      email: `${login}@harbour-hotels.example`,
      gender: role.isNew ? 'unknown' : at % 2 ? 'male' : 'female',
      role: role.isExternal ? 'external' : '',
      homequorlID: own[0]!.quorlID,
      lastChange: now,
      isDemo: 1,
      password: passwordHash,
      passwordTime: now,
      signsOn: role.signsOn ? 1 : 0,
      ...(role.isNew && { isNew: 1, needsPassword: 1, needsPin: 1 }),
    })
    for (const place of own) {
      insert(db, 'memberships', {
        quorlID: place.quorlID,
        userID,
        states: role.isExternal ? 'external,noNews,noIdeas,noHandbook,noMembers' : '',
        acceptTime: role.isNew ? null : role.wasAway ? now - 300 * day : now,
      })
      const groups = [departmentFor(place, duty).name, ...(role.isAdmin ? ['Admin', 'MainAdmin'] : [])]
      for (const group of groups) insert(db, 'groupMembers', { groupID: place.groups[group]!, userID })
    }
  }
  const manager = db.get<{ ID: number }>("SELECT ID FROM users WHERE login = 'manager'")!

  let hired = 0
  for (const place of places) {
    const { quorlID } = place
    for (let count = 0; count < place.staff; count++, hired++) {
      const { givenName, surName, gender } = drawName(random, hired)
      const name = `${givenName} ${surName}`
      const department = random.pick(place.departments)
      const isExternal = department.duty === 'outside'
      const userID = insert(db, 'users', {
        login: freeLogin(db, name),
        name,
        givenName,
        surName,
        gender,
        ...personalData(random, hired, now),
        position: random.pick(department.positions),
        department: department.name,
        role: isExternal ? 'external' : '',
        homequorlID: quorlID,
        lastLogin: random.once(8) ? null : now - random.below(21 * 24) * hour,
        lastChange: now,
      })
      insert(db, 'memberships', {
        quorlID,
        userID,
        managedBy: String(manager.ID),
        acceptTime: now,
        states: isExternal ? 'external,noNews' : random.once(12) ? 'noTasks' : '',
        isActivated: random.once(20) ? '0' : '1',
      })
      insert(db, 'groupMembers', { groupID: place.groups[department.name]!, userID })
      if (random.once(6)) {
        const startTime = now - random.below(10) * day
        insert(db, 'absences', { userID, startTime, endTime: startTime + (3 + random.below(18)) * day })
      }
      const second = random.pick(places)
      if (random.once(8) && second !== place) {
        insert(db, 'memberships', { quorlID: second.quorlID, userID, acceptTime: now })
      }
    }
  }
}

/** The numbers are kept free for stories. */
const personalData = (random: Random, at: number, now: number) => ({
  telefon: random.once(3) ? `+44 20 7946 0${String(at % 1000).padStart(3, '0')}` : '',
  personnelNumber: String(10_000 + at),
  birthDate: Date.UTC(1960 + random.below(45), random.below(12), 1 + random.below(28)) / 1000,
  startDate: Math.floor(now / day - random.below(4000)) * day,
})

const departmentFor = (house: House, duty: Duty): Department =>
  house.departments.find(department => department.duty === duty) ?? house.departments[0]!

function addHouse(db: Database, dataDir: string, house: House, createTime: number): Place {
  const { name, language, mainColor, timezone, products, tmTools, wording, departments } = house
  const quorlID = insert(db, 'quorls', {
    name,
    language,
    mainColor,
    timezone,
    createTime,
    lastChange: createTime,
    products: JSON.stringify(products),
    tmTools: JSON.stringify(tmTools),
    globals: JSON.stringify({ wording, ...house.globals }),
    options: JSON.stringify(house.options ?? {}),
    passwordPolicies: JSON.stringify(house.passwordPolicies ?? []),
    privacyTime: unixNow() - 3 * day,
    chain: 'Harbour Hotels',
  })
  db.run('UPDATE quorls SET logo = ? WHERE ID = ?', writeLogo(dataDir, quorlID, mainColor), quorlID)

  const groups: Place['groups'] = {}
  for (const { name, duty, color, tags } of departments) {
    const meta = JSON.stringify({ color, tagList: JSON.stringify(tags) })
    groups[name] = insert(db, 'groups', { quorlID, name, meta, isOpen: duty === 'management' ? 0 : 1 })
    grant(db, quorlID, groups[name], duties[duty])
  }
  for (const name of ['Admin', 'MainAdmin']) groups[name] = insert(db, 'groups', { quorlID, name, isPublic: 0 })
  grant(db, quorlID, null, ofEveryMember)

  const byDuty = departments.toReversed().map(({ name, duty }) => [duty, groups[name]])
  plantTrees(db, quorlID, house, Object.fromEntries(byDuty), createTime)
  for (const { type, name, choices = [] } of wordsOf(house).metaTypes) {
    insert(db, 'metaTypes', { quorlID, type, name, choices: JSON.stringify(choices) })
  }
  return { ...house, quorlID, groups }
}

/** Table and columns are words of this file, never what somebody sent. */
function insert(db: Database, table: string, row: Record<string, string | number | null>): number {
  const columns = Object.keys(row)
  const places = columns.map(() => '?')
  const sql = `INSERT INTO ${table} (${columns.join()}) VALUES (${places.join()})`
  return Number(db.run(sql, ...Object.values(row)).lastInsertRowid)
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
