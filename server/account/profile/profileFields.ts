import type { ProfileRequest } from '../../../api/account/account.ts'
import { isEmailAddress } from '../../../api/account/emailAddress.ts'
import type { Database } from '../../core/data/database.ts'
import { parseDay } from '../../core/time/localTime.ts'
import { modulesByLock } from '../../core/org/rights.ts'
import { idSchema, objectSchema, stringSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { catalogIDs } from '../../core/languages.ts'
import { replanForPresence } from './absencePlan.ts'

const date = { type: 'string', pattern: '^([0-9]{2}\\.[0-9]{2}\\.[0-9]{4})?$' }
const flags = { type: 'object', additionalProperties: { type: 'boolean' } }
const ids = { type: 'array', items: idSchema, maxItems: 1000 }

/** Schema of the fields that forms send for new and for existing users. */
export const profileSchema = {
  givenName: stringSchema(100),
  surName: stringSchema(100),
  gender: stringSchema(20),
  chosenGender: stringSchema(20),
  position: stringSchema(200),
  department: stringSchema(200),
  telefon: stringSchema(100),
  personnelNumber: stringSchema(100),
  language: { enum: ['', ...catalogIDs] },
  birthDate: date,
  startDate: date,
  email: stringSchema(200),
  hideEmail: { type: 'boolean' },
  forceDateForTimeago: { type: 'boolean' },
  startingPage: nullableStringSchema(50),
  ticket: nullableStringSchema(200),
  showUserImage: flags,
  groups: ids,
  isExternal: { type: 'array', items: { enum: Object.keys(modulesByLock) }, maxItems: 50, nullable: true },
  connect: {
    type: 'object',
    additionalProperties: objectSchema({ groups: ids, addedGroups: ids }, { removedGroups: ids }),
  },
}

interface Fields {
  name: string
  givenName: string
  surName: string
  gender: string
  chosenGender: string | null
  position: string
  department: string
  telefon: string
  personnelNumber: string
  language: string | null
  birthDate: number | null
  startDate: number | null
  email: string | null
  startingPage: string | null
}

/**
 * Parses a date field. Dates are stored as midnight UTC, so that they are the same day everywhere. Null if the field is
 * empty, undefined if it is missing.
 */
function readDate(date: string | undefined): number | null | undefined {
  if (date === undefined) return undefined
  const day = parseDay(date)
  return day === undefined ? null : day * secondsPerDay
}

/** Returns the fields that the request contains, as they are stored. */
function readFields(request: Partial<ProfileRequest>): Partial<Fields> {
  const { givenName, surName, gender, chosenGender, position, department, telefon, personnelNumber } = request
  const { language, email, startingPage } = request
  const fields: { [field in Exclude<keyof Fields, 'name'>]: Fields[field] | undefined } = {
    givenName: givenName?.trim(),
    surName: surName?.trim(),
    gender,
    chosenGender,
    position,
    department,
    telefon,
    personnelNumber,
    startingPage,
    language: language === undefined ? undefined : language || null,
    birthDate: readDate(request.birthDate),
    startDate: readDate(request.startDate),
    // Forms send "N/A" instead of an email address that the user may not see. Don't save that.
    email: email === undefined || email === 'N/A' ? undefined : email.trim() || null,
  }
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
}

/** Returns the errors in a profile, as keys of the texts in section "user". Fields that are missing don't change. */
export function profileErrors(request: Partial<ProfileRequest>): string[] {
  const { givenName, surName, gender, email, birthDate, startDate } = request
  const isInvalidDate = (date: string | undefined) => Boolean(date) && parseDay(date) === undefined
  const errors: string[] = []
  if (givenName?.trim() === '' || surName?.trim() === '') errors.push('Please enter a first and last name')
  if (gender === '' || gender === 'unknown') errors.push('Please select a preferred pronoun!')
  if (email && email !== 'N/A' && !isEmailAddress(email)) errors.push('Please enter a valid e-mail address')
  if (isInvalidDate(birthDate) || isInvalidDate(startDate)) errors.push('Please enter a valid date')
  return errors
}

/** Returns the fields of a user before and after the request, in the order of this query. */
function compareFields(db: Database, userID: number, request: Partial<ProfileRequest>, except: string[]) {
  const before = db.get<Fields>(
    `SELECT name, givenName, surName, gender, chosenGender, position, department, telefon, personnelNumber, language,
       birthDate, startDate, email, startingPage
     FROM users WHERE ID = ?`,
    userID,
  )!
  const changes = Object.entries(readFields(request)).filter(([field]) => !except.includes(field))
  const after = { ...before, ...(Object.fromEntries(changes) as Partial<Fields>) }
  if (after.givenName !== before.givenName || after.surName !== before.surName) {
    after.name = `${after.givenName} ${after.surName}`
  }
  return { before, after, isChanged: JSON.stringify(after) !== JSON.stringify(before) }
}

/** Saves the fields in the request, without those in `except`. Returns true if anything has changed. */
export function saveFields(db: Database, userID: number, request: Partial<ProfileRequest>, except: string[]): boolean {
  const { before, after, isChanged } = compareFields(db, userID, request, except)
  if (!isChanged) return false
  // These columns are in the same order as in `compareFields`.
  db.run(
    `UPDATE users SET name = ?, givenName = ?, surName = ?, gender = ?, chosenGender = ?, position = ?, department = ?,
       telefon = ?, personnelNumber = ?, language = ?, birthDate = ?, startDate = ?, email = ?, startingPage = ?
     WHERE ID = ?`,
    ...Object.values(after),
    userID,
  )
  if (after.startDate !== before.startDate) {
    const startTimes = [before.startDate ?? 0, after.startDate ?? 0]
    replanForPresence(db, userID, Math.min(...startTimes), Math.max(...startTimes))
  }
  return true
}
