import type {
  GroupEntry,
  GroupList,
  GroupMembers,
  MembershipList,
  MembershipRow,
  QuorlEntry,
  QuorlList,
  UserEntry,
  UserList,
} from '../../api/org/directory.ts'
import { translateDefaultNames } from '../../api/texts/defaultNames.ts'
import type { FastifyInstance } from 'fastify'
import type { Session } from '../core/accounts/sessions.ts'
import { omitNulls, type Database } from '../core/data/database.ts'
import { directoryQuorls, type DirectoryQuorls } from '../core/org/directory.ts'
import { userColumns } from '../core/org/people.ts'
import { quorlsWithArea } from '../core/org/rights.ts'
import { sessionOf } from '../core/org/access.ts'
import { languageFor, textsOf, type Texts } from '../core/texts.ts'
import { welcomeTemplate } from '../entries/templates/welcome.ts'

type QuorlRow = Omit<QuorlEntry, 'products' | 'tmTools' | 'timezone'> &
  Record<'products' | 'tmTools' | 'timezone' | 'options', string>

interface DirectoryScope extends DirectoryQuorls {
  /** Hotels whose members the user may see. In all other hotels they see only themselves. */
  withMembers: number[]
  /** 0 for users who may see the members of all their hotels, so that they share a cached response. */
  userID: number
}

const isVisibleSql = '(quorlID IN (SELECT value FROM json_each(?2)) OR userID = ?3)'
const scopeValues = ({ quorlIDs, withMembers, userID }: DirectoryScope) =>
  [JSON.stringify(quorlIDs), JSON.stringify(withMembers), userID] as const

/** The five lists from which the app builds its directory. */
const lists = {
  'quorl.json': (db: Database, { quorlIDs, locked }: DirectoryQuorls, texts: Texts): QuorlList => {
    const ownQuorlIDs = [...quorlIDs, ...Object.keys(locked).map(Number)]
    // Includes all hotels of the chain: colleagues may have their home there, and administrators may send users there.
    const names = db.all<{ ID: number; name: string }>(
      `SELECT ID, name FROM quorls
       WHERE ID IN (SELECT value FROM json_each(?1))
         OR chain IN (SELECT chain FROM quorls WHERE ID IN (SELECT value FROM json_each(?1)))`,
      JSON.stringify(ownQuorlIDs),
    )
    const quorls = db.all<QuorlRow>(
      `SELECT ID, name, logo, lastChange, language, mainColor, timezone, createTime, domain, products, tmTools, options,
         hasStayList OR ID IN (SELECT quorlID FROM apiCustomers) AS knowsGuests, hasStayList
       FROM (SELECT *, ID IN (SELECT quorlID FROM stayLists WHERE path IS NOT NULL) AS hasStayList FROM quorls) WHERE ID IN (SELECT value FROM json_each(?)) ORDER BY ID`,
      JSON.stringify(quorlIDs),
    )
    return {
      success: true,
      quorls: quorls.map(quorl => describeQuorl(db, quorl, texts)),
      names: Object.fromEntries(names.map(({ ID, name }) => [ID, name])),
      lockedQuorls: locked,
    }
  },

  'user.json': (db: Database, scope: DirectoryScope): UserList => {
    const users = db.all<UserEntry>(
      `SELECT ${userColumns} FROM users
       WHERE ID IN (
         SELECT userID FROM memberships WHERE quorlID IN (SELECT value FROM json_each(?1)) AND ${isVisibleSql})`,
      ...scopeValues(scope),
    )
    return { success: true, users: Object.fromEntries(users.map(user => [user.ID, omitNulls(user)])) }
  },

  'group.json': (db: Database, { quorlIDs }: DirectoryQuorls): GroupList => {
    const groups = db.all<Omit<GroupEntry, 'meta'> & { meta: string }>(
      'SELECT ID, name, quorlID, isPublic, meta FROM groups WHERE quorlID IN (SELECT value FROM json_each(?))',
      JSON.stringify(quorlIDs),
    )
    return {
      success: true,
      groups: Object.fromEntries(groups.map(group => [group.ID, { ...group, meta: JSON.parse(group.meta) }])),
    }
  },

  'quorl2user.json': (db: Database, scope: DirectoryScope): MembershipList => {
    const rows = db.all<MembershipRow & { quorlID: number }>(
      `SELECT quorlID, userID, isActivated, managedBy, states
       FROM memberships WHERE quorlID IN (SELECT value FROM json_each(?1)) AND ${isVisibleSql}`,
      ...scopeValues(scope),
    )
    const quorl2user: Record<string, MembershipRow[]> = {}
    for (const { quorlID, ...row } of rows) (quorl2user[quorlID] ??= []).push(row)
    return { success: true, quorl2user }
  },

  'group2user.json': (db: Database, scope: DirectoryScope): GroupMembers => {
    const rows = db.all<{ groupID: number; userID: number }>(
      `SELECT groupID, userID FROM groupMembers JOIN groups ON groups.ID = groupID
       WHERE quorlID IN (SELECT value FROM json_each(?1)) AND ${isVisibleSql}`,
      ...scopeValues(scope),
    )
    const group2user: Record<string, number[]> = {}
    const user2group: Record<string, number[]> = {}
    for (const { groupID, userID } of rows) {
      ;(group2user[groupID] ??= []).push(userID)
      ;(user2group[userID] ??= []).push(groupID)
    }
    return { success: true, group2user, user2group }
  },
}

function describeQuorl(db: Database, { options, ...quorl }: QuorlRow, texts: Texts): QuorlEntry {
  return {
    ...omitNulls(quorl),
    ...translateDefaultNames(texts, JSON.parse(options)),
    welcomeTemplate: welcomeTemplate(db, Number(quorl.ID))?.ID,
    products: JSON.parse(quorl.products),
    tmTools: translateDefaultNames(texts, JSON.parse(quorl.tmTools)),
    timezoneInfo: {
      offset_winter: timezoneOffset(quorl.timezone, '2017-01-01'),
      offset_summer: timezoneOffset(quorl.timezone, '2017-07-01'),
    },
  }
}

/**
 * Returns the offset of a time zone on this date, in minutes: UTC minus local time, like `Date.getTimezoneOffset()`.
 */
function timezoneOffset(timeZone: string, date: string): number {
  const parts = new Intl.DateTimeFormat('en', { timeZone, timeZoneName: 'longOffset' }).formatToParts(new Date(date))
  // Such as "GMT+05:30", or only "GMT".
  const offset = parts.find(part => part.type === 'timeZoneName')!.value
  const [, sign, hours, minutes] = /([+-])(\d+):(\d+)/.exec(offset) ?? []
  if (!hours) return 0
  const offsetMinutes = Number(hours) * 60 + Number(minutes)
  return sign === '+' ? -offsetMinutes : offsetMinutes
}

function scopeOf(db: Database, session: Session): DirectoryScope {
  const directory = directoryQuorls(db, session)
  const withMembers = quorlsWithArea(db, session.userID, directory.quorlIDs, 'noMembers')
  const seesAllMembers = withMembers.length === directory.quorlIDs.length
  return { ...directory, withMembers, userID: seesAllMembers ? 0 : session.userID }
}

export function directoryRoutes(app: FastifyInstance) {
  for (const [path, build] of Object.entries(lists)) {
    app.get(`/${path}`, { config: { staysOpen: true } }, (request, reply) => {
      const session = sessionOf(request)
      const scope = scopeOf(app.db, session)
      // The names of people and groups are the same in every language, so all languages share a cached response.
      const language = path === 'quorl.json' ? languageFor(app.db, session.userID) : ''
      return app.responseCache.send(request, reply, `${path} ${language} ${JSON.stringify(scope)}`, () =>
        build(app.db, scope, textsOf(language)),
      )
    })
  }
}
