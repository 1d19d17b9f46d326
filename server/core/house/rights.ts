import { allAreas, type Lock, type RightsModule } from '../../../api/house/entryTypes.ts'
import type { RightsTable } from '../../../api/rights.ts'
import type { Database } from '../data/database.ts'
import { requireQuorl, sessionOf, type Asker } from './access.ts'
import { Refusal } from '../refusal.ts'

const posts = ['write', 'private', 'prepare'] as const
const orders = ['createSelf', 'createOther', 'private', 'editCategoryTree', 'export', 'report', 'statistic'] as const
const rooms = ['read', 'readOther', 'manage', 'administrate', 'report'] as const
const templates = ['write', 'editCategoryTree'] as const

/** Every right there is, by module. What is missing here nobody may do, not even an administrator. */
const rightsByModule = {
  analytics: ['read'],
  announcement: ['edit'],
  articleTemplate: templates,
  asset: ['write', 'edit', 'delete', 'administrate', 'report'],
  calendar: ['create', 'createSelf', 'createOther'],
  calendarTemplate: templates,
  dashboard: ['edit', 'editPreset'],
  guest: orders,
  handbook: ['write', 'private', 'category', 'administrate'],
  handover: posts,
  handoverTemplate: templates,
  housekeeping: rooms,
  idea: ['write', 'private', 'export', 'report'],
  ideaCategory: ['write'],
  ideaTemplate: templates,
  inspection: ['write'],
  minibar: ['use', 'read', 'administrate', 'export', 'report'],
  moment: ['read', 'write', 'edit'],
  news: posts,
  newsTemplate: templates,
  ppm: rooms,
  profile: ['editSelf', 'edit'],
  repair: orders,
  roomLocation: ['administrate', 'configureRooms'],
  tag: ['edit'],
  task: ['public'],
  tasks: ['createSelf', 'createOther', 'editCategoryTree', 'export', 'report', 'checklistExport'],
  tmTemplate: templates,
  walkthrough: ['write'],
} as const satisfies Record<RightsModule, readonly string[]> & Record<string, readonly string[]>

/** A task tool brings a module of its own, named by its `accessedType`. */
const rightsOfTools = ['write', 'private', 'editCategoryTree', 'export', 'report', 'statistic'] as const

export type Module = keyof typeof rightsByModule
export type Action = (typeof rightsByModule)[Module][number] | (typeof rightsOfTools)[number]

/** The states that lock somebody out of an area, each with the modules that she loses; "noGlitch" takes all task tools. */
export const locks: Record<string, readonly string[]> = { noMarket: [] }
for (const [, { lock, rights }] of allAreas) if (lock) locks[lock] = [...(locks[lock] ?? []), ...rights]

/** What people from outside lack, though every member has it. */
const ofHouseOnly: readonly string[] = ['moment']

interface Place {
  quorlID: number
  states: string
  tmTools: string
  isAdmin: number
}

/**
 * What a person may do in these quorls. Administrators may do everything, and nobody more than that. Who asks often, and
 * for many quorls, names the `actions` that matter.
 */
export function rightsTable(db: Database, userID: number, quorlIDs: number[], actions?: Action[]): RightsTable {
  const places = db.all<Place>(
    `SELECT quorlID, states, tmTools, ${adminOf('memberships.quorlID')} AS isAdmin
     FROM memberships JOIN quorls ON quorls.ID = quorlID
     WHERE userID = ?1 AND quorlID IN (SELECT value FROM json_each(?2)) AND isActivated != '0'`,
    userID,
    JSON.stringify(quorlIDs),
  )
  const granted = db.all<{ quorlID: number; module: string; action: string }>(
    `SELECT quorlID, module, action FROM rights
     WHERE quorlID IN (SELECT value FROM json_each(?2))
       AND (groupID IS NULL OR groupID IN (SELECT groupID FROM groupMembers WHERE userID = ?1))
       AND (?3 IS NULL OR action IN (SELECT value FROM json_each(?3)))`,
    userID,
    JSON.stringify(quorlIDs),
    actions ? JSON.stringify(actions) : null,
  )
  const table: RightsTable = Object.fromEntries(places.map(place => [place.quorlID, place.isAdmin ? all(place) : {}]))
  for (const { quorlID, module, action } of granted) {
    const modules = table[quorlID]
    if (modules) (modules[module] ??= {})[action] = true
  }
  for (const place of places) {
    const lost = place.states.split(',').flatMap(state => {
      if (state === 'noGlitch') return toolsOf(place)
      return state === 'external' ? ofHouseOnly : (locks[state] ?? [])
    })
    const modules = table[place.quorlID]!
    for (const module of lost) delete modules[module]
    // Whoever is from outside is in a department so that its work reaches her, not to see how her colleagues do theirs.
    if (place.states.includes('external') && !place.isAdmin) {
      delete modules.analytics
      for (const actions of Object.values(modules)) delete actions.statistic
    }
  }
  return table
}

const toolsOf = ({ tmTools }: Place) =>
  (JSON.parse(tmTools) as { accessedType?: string }[]).flatMap(tool => tool.accessedType ?? [])

function all(place: Place): RightsTable[string] {
  const ofTools = toolsOf(place).map(tool => [tool, rightsOfTools] as const)
  return Object.fromEntries(
    [...Object.entries(rightsByModule), ...ofTools].map(([module, actions]) => [
      module,
      Object.fromEntries(actions.map(action => [action, true])),
    ]),
  )
}

export const hasRight = (db: Database, userID: number, quorlID: number, module: string, action: Action): boolean =>
  rightsTable(db, userID, [quorlID])[quorlID]?.[module]?.[action] ?? false

/** Refuses whoever lacks the right in this quorl, or may not look into it from where she is. Gives the quorl's id. */
export function requireRight(asker: Asker, quorlID: number | string, module: string, action: Action) {
  const place = requireQuorl(asker, quorlID)
  if (!hasRight(asker.server.db, sessionOf(asker).userID, place, module, action)) {
    throw new Refusal(403, 'You are not allowed to do this.')
  }
  return place
}

/** SQL that tells whether person ?1 is active in a quorl, and not kept out of the area of this lock. */
export const isLetIn = (quorl: string, lock: string) =>
  `EXISTS (SELECT 1 FROM memberships WHERE memberships.quorlID = ${quorl} AND userID = ?1 AND isActivated != '0'
     AND instr(',' || states || ',', ',' || ${lock} || ',') = 0)`

/** Those of the quorls in which somebody is not kept out of the area of this lock. */
export const letInto = (db: Database, userID: number, quorlIDs: number[], lock: Lock): number[] =>
  db
    .all<{ ID: number }>(
      `SELECT ID FROM quorls WHERE ID IN (SELECT value FROM json_each(?2)) AND ${isLetIn('quorls.ID', '?3')} ORDER BY ID`,
      userID,
      JSON.stringify(quorlIDs),
      lock,
    )
    .map(({ ID }) => ID)

/** Refuses whoever is kept out of the area of this lock, or may not look into the quorl from where she is. Gives its id. */
export function requireArea(asker: Asker, quorlID: number | string, lock: Lock) {
  const place = requireQuorl(asker, quorlID)
  const isOpen = letInto(asker.server.db, sessionOf(asker).userID, [place], lock).length > 0
  if (!isOpen) throw new Refusal(403, 'Read accesss denied')
  return place
}

/** SQL that tells whether person ?1 is of the house. Whoever is from outside sees only what she has a part in. */
export const isOfHouse = (quorl: string) => isLetIn(quorl, "'external'")

/** Who no longer works in a quorl stays in its groups, and is no administrator all the same. */
const administrators = `
  FROM groupMembers JOIN groups ON groups.ID = groupID AND groups.isPublic = 0
    JOIN memberships ON memberships.quorlID = groups.quorlID AND memberships.userID = groupMembers.userID
      AND isActivated != '0'`

/** SQL that tells whether person ?1 is in the quorl's group of administrators. */
export const adminOf = (quorl: string, group = 'Admin') =>
  `${quorl} IN (SELECT groups.quorlID ${administrators} WHERE groupMembers.userID = ?1 AND groups.name = '${group}')`

export const adminsOf = (db: Database, quorlID: number): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT groupMembers.userID ${administrators}
       WHERE groups.quorlID = ? AND groups.name = 'Admin' ORDER BY groupMembers.userID`,
      quorlID,
    )
    .map(({ userID }) => userID)

export const isAdmin = (db: Database, userID: number, quorlID: number): boolean =>
  !!db.get(`SELECT 1 WHERE ${adminOf('?2')}`, userID, quorlID)

export const isMainAdmin = (db: Database, userID: number, quorlID: number): boolean =>
  !!db.get(`SELECT 1 WHERE ${adminOf('?2', 'MainAdmin')}`, userID, quorlID)
