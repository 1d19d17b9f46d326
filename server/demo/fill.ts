import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from '../core/data/database.ts'
import { pictureFolder } from '../core/pictures.ts'
import { defaultLanguage } from '../../api/texts/catalogIDs.ts'
import { unusedLogin } from '../core/accounts/signIn.ts'
import { secondsPerDay, secondsPerHour, unixNow } from '../core/time/time.ts'
import { machineTimezone } from '../core/time/timezones.ts'
import { grantAccess, memberRights } from '../core/org/memberRights.ts'
import { departmentRights, type DepartmentKey } from '../core/org/departmentRights.ts'
import { addStored, poolFor } from '../entries/files/attachments.ts'
import { portraitRef } from '../account/profile/portrait.ts'
import type { Department, DemoHotel } from './hotels.ts'
import type { Portraits } from './files.ts'
import { randomName } from './names.ts'
import type { Colleague } from './people.ts'
import { createRandom, type Random } from './random.ts'
import { roles, type Role } from './roles.ts'
import { addTrees, wordsOf } from './trees.ts'

interface StoredQuorl extends DemoHotel {
  quorlID: number
  /** IDs of the hotel's user groups, by group name. */
  groups: Record<string, number>
}

interface FillState {
  now: number
  random: Random
  hotels: StoredQuorl[]
  portraits: Portraits
  /** ID of the demo's manager, in the format of `memberships`. */
  managedBy: string
  hired: number
}

/** Fills the demo's database with hotels and users. They are the same every time; only the dates depend on today. */
export function fillDemo(
  db: Database,
  dataDir: string,
  demoHotels: DemoHotel[],
  portraits: Portraits,
  passwordHash: string,
) {
  const now = unixNow()
  const hotels = demoHotels.map((hotel, index) =>
    addHotel(db, dataDir, hotel, now - (900 + 37 * index) * secondsPerDay),
  )
  const state: FillState = { now, random: createRandom(20), hotels, portraits, managedBy: '', hired: 0 }

  for (const role of roles) addRole(db, state, role, passwordHash)
  state.managedBy = String(db.get<{ ID: number }>("SELECT ID FROM users WHERE login = 'manager'")!.ID)
  // Add the named colleagues before the generated ones, which may have the same names.
  for (const hotel of hotels) {
    for (const colleague of hotel.colleagues) addColleague(db, state, hotel, colleague)
  }
  for (const hotel of hotels) {
    for (let count = hotel.colleagues.length; count < hotel.staff; count++) {
      addColleague(db, state, hotel, randomColleague(state.random, hotel))
    }
  }
}

/** Stores the original of a portrait, so that users can crop it in their profile. */
function storePortrait(db: Database, createrID: number, portrait: Portraits[string] | undefined) {
  if (!portrait) return
  addStored(db, portrait.file, { poolID: poolFor(db, portraitRef(createrID)), title: 'portrait.jpg', createrID })
}

/** Splits a full name. The last word is the surname. */
function splitName(name: string) {
  const end = name.lastIndexOf(' ')
  return { name, givenName: name.slice(0, end), surName: name.slice(end + 1) }
}

/** Adds a user with a login for the demo. */
function addRole(db: Database, { now, hotels, portraits }: FillState, role: Role, passwordHash: string) {
  const { login, name, gender, position, duty, isAdmin, isExternal } = role
  const isNew = role.isNew ? 1 : 0
  const memberHotels = hotels.slice(...role.houses)
  const [homeHotel] = memberHotels
  const userID = db.insert('users', {
    ...splitName(name),
    login,
    position,
    department: departmentFor(homeHotel!, duty).name,
    email: `${login}@brightquay.example`,
    image: portraits[name]?.image ?? null,
    gender: isNew ? 'unknown' : gender,
    role: isExternal ? 'external' : '',
    homequorlID: homeHotel!.quorlID,
    lastChange: now,
    isDemo: 1,
    password: passwordHash,
    passwordTime: now,
    signsOn: role.signsOn ? 1 : 0,
    isNew,
    needsPassword: isNew,
    needsPin: isNew,
  })
  storePortrait(db, userID, portraits[name])

  const states = isExternal ? [...externalStates] : []
  if (!isNew) states.push('showUserImage')
  for (const hotel of memberHotels) {
    const acceptTime = acceptTimeOf(role, now)
    db.insert('memberships', { quorlID: hotel.quorlID, userID, states: states.join(), acceptTime })
    const groups = [departmentFor(hotel, duty).name]
    if (isAdmin) groups.push('Admin', 'MainAdmin')
    for (const group of groups) db.insert('groupMembers', { groupID: hotel.groups[group]!, userID })
  }
}

/** Returns when the user has accepted the privacy policy, or null if they never did. */
function acceptTimeOf({ isNew, wasAway }: Role, now: number): number | null {
  if (isNew) return null
  return wasAway ? now - 300 * secondsPerDay : now
}

/** Member states of external users, which hide news, ideas, the handbook and the members from them. */
const externalStates = ['external', 'noNews', 'noIdeas', 'noHandbook', 'noMembers']

function randomColleague(random: Random, { departments }: DemoHotel): Colleague {
  const { givenName, surName, gender } = randomName(random)
  const { name: department, positions } = random.pick(departments)
  const awayFor = random.once(6) ? 1 + random.below(18) : undefined
  return { name: `${givenName} ${surName}`, gender, department, position: random.pick(positions), look: '', awayFor }
}

function addColleague(db: Database, state: FillState, hotel: StoredQuorl, colleague: Colleague) {
  const { now, random, hotels, portraits, managedBy } = state
  const { name, gender, department, position, look, awayFor } = colleague
  const { quorlID } = hotel
  const { duty } = hotel.departments.find(({ name }) => name === department)!
  const isExternal = duty === 'outside'
  const userID = db.insert('users', {
    ...splitName(name),
    ...unusedLogin(db, name),
    image: portraits[name]?.image ?? null,
    gender,
    ...personalData(state, hotel, look),
    position,
    department,
    role: isExternal ? 'external' : '',
    homequorlID: quorlID,
    lastLogin: now - random.below(21 * 24) * secondsPerHour,
    lastChange: now,
  })
  storePortrait(db, userID, portraits[name])
  const states = isExternal ? 'external,noNews,showUserImage' : 'showUserImage'
  db.insert('memberships', { quorlID, userID, managedBy, states, acceptTime: now })
  db.insert('groupMembers', { groupID: hotel.groups[department]!, userID })
  if (awayFor) {
    db.insert('absences', { userID, startTime: now - 3 * secondsPerDay, endTime: now + awayFor * secondsPerDay })
  }

  // Some colleagues also work in another hotel.
  const otherHotel = random.pick(hotels)
  if (random.once(8) && otherHotel !== hotel && !isExternal) {
    db.insert('memberships', { quorlID: otherHotel.quorlID, userID, states: 'showUserImage', acceptTime: now })
  }
}

/** Returns invented personal data of a demo user. The telephone numbers are from ranges reserved for fiction. */
function personalData(state: FillState, hotel: DemoHotel, look: string) {
  const { random, now } = state
  const index = state.hired++
  const extension = String(index % 1000).padStart(3, '0')
  const telefon = hotel.language === defaultLanguage ? `+44 20 7946 0${extension}` : `+49 30 23125 ${extension}`
  const hasGreyHair = /grey|white/.test(look)
  const birthYear = hasGreyHair ? 1961 + random.below(10) : 1974 + random.below(25)
  return {
    telefon: random.once(3) ? '' : telefon,
    personnelNumber: String(10_000 + index),
    birthDate: Date.UTC(birthYear, random.below(12), 1 + random.below(28)) / 1000,
    startDate: Math.floor(now / secondsPerDay - random.below(2500)) * secondsPerDay,
  }
}

const departmentFor = (hotel: DemoHotel, duty: DepartmentKey): Department =>
  hotel.departments.find(department => department.duty === duty) ?? hotel.departments[0]!

function addHotel(db: Database, dataDir: string, hotel: DemoHotel, createTime: number): StoredQuorl {
  const { name, language, mainColor, timezone = machineTimezone(), products, tmTools, wording, departments } = hotel
  const quorlID = db.insert('quorls', {
    name,
    language,
    mainColor,
    timezone,
    createTime,
    lastChange: createTime,
    products: JSON.stringify(products),
    tmTools: JSON.stringify(tmTools),
    globals: JSON.stringify({ wording, ...hotel.globals }),
    options: JSON.stringify(hotel.options ?? {}),
    passwordPolicies: JSON.stringify(hotel.passwordPolicies ?? []),
    privacyTime: unixNow() - 3 * secondsPerDay,
    chain: 'Brightquay Hotels',
  })
  db.run('UPDATE quorls SET logo = ? WHERE ID = ?', writeLogo(dataDir, quorlID, hotel), quorlID)

  const groups: StoredQuorl['groups'] = {}
  for (const { name, duty, color, tags } of departments) {
    const meta = JSON.stringify({ color, tagList: JSON.stringify(tags) })
    groups[name] = db.insert('groups', { quorlID, name, meta, isOpen: duty === 'management' ? 0 : 1 })
    grantAccess(db, quorlID, groups[name], departmentRights[duty])
  }
  for (const name of ['Admin', 'MainAdmin']) groups[name] = db.insert('groups', { quorlID, name, isPublic: 0 })
  grantAccess(db, quorlID, null, memberRights)

  // If several departments have the same duty, the first one is responsible.
  const groupsByDuty = departments.toReversed().map(({ name, duty }) => [duty, [groups[name]]])
  addTrees(db, quorlID, hotel, Object.fromEntries(groupsByDuty), createTime)
  for (const { type, name, choices = [] } of wordsOf(hotel).metaTypes) {
    db.insert('metaTypes', { quorlID, type, name, choices: JSON.stringify(choices) })
  }
  return { ...hotel, quorlID, groups }
}

function writeLogo(dataDir: string, quorlID: number, { mainColor, logo }: DemoHotel): string {
  const file = `${pictureFolder}/quorls/${quorlID}.svg`
  mkdirSync(join(dataDir, pictureFolder, 'quorls'), { recursive: true })
  writeFileSync(
    join(dataDir, file),
    `<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80" fill="none" stroke="#fff" stroke-width="5"
  stroke-linecap="round" stroke-linejoin="round"><rect width="80" height="80" rx="18" fill="#${mainColor}" stroke="none"/>${logo}</svg>\n`,
  )
  return file
}
