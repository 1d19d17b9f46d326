import { allAreas, type Lock, type RightsModule } from '../../../api/org/entryTypes.ts'
import type { RightsTable } from '../../../api/rights.ts'
import type { Database } from '../data/database.ts'
import { requireQuorl, sessionOf, type RequestContext } from './access.ts'
import { HttpError } from '../httpError.ts'

const postActions = ['write', 'private', 'prepare'] as const
const orderActions = [
  'createSelf',
  'createOther',
  'private',
  'editCategoryTree',
  'export',
  'report',
  'statistic',
] as const
const roomActions = ['read', 'readOther', 'manage', 'administrate', 'report'] as const
const templateActions = ['write', 'editCategoryTree'] as const

/** All permissions, by module. Anything missing here is forbidden to everyone, even to administrators. */
const rightsByModule = {
  analytics: ['read'],
  announcement: ['edit'],
  articleTemplate: templateActions,
  asset: ['write', 'edit', 'delete', 'administrate', 'report'],
  calendar: ['create', 'createSelf', 'createOther'],
  calendarTemplate: templateActions,
  dashboard: ['edit', 'editPreset'],
  guest: orderActions,
  handbook: ['write', 'private', 'category', 'administrate'],
  handover: postActions,
  handoverTemplate: templateActions,
  housekeeping: roomActions,
  idea: ['write', 'private', 'export', 'report'],
  ideaCategory: ['write'],
  ideaTemplate: templateActions,
  inspection: ['write'],
  minibar: ['use', 'read', 'administrate', 'export', 'report'],
  moment: ['read', 'write', 'edit'],
  news: postActions,
  newsTemplate: templateActions,
  ppm: roomActions,
  profile: ['editSelf', 'edit'],
  repair: orderActions,
  roomLocation: ['administrate', 'configureRooms'],
  tag: ['edit'],
  task: ['public'],
  tasks: ['createSelf', 'createOther', 'editCategoryTree', 'export', 'report', 'checklistExport'],
  tmTemplate: templateActions,
  walkthrough: ['write'],
} as const satisfies Record<RightsModule, readonly string[]> & Record<string, readonly string[]>

/**
 * Actions that can be permitted in a custom tool. Each tool adds a module to the rights table, named by its
 * `accessedType`.
 */
const rightsOfTools = ['write', 'private', 'editCategoryTree', 'export', 'report', 'statistic'] as const

export type Module = keyof typeof rightsByModule
export type Action = (typeof rightsByModule)[Module][number] | (typeof rightsOfTools)[number]

/**
 * States of a membership that lock users out of an area, with the modules that they lose. "noGlitch" locks all task
 * tools.
 */
export const modulesByLock: Record<string, readonly string[]> = { noMarket: [] }
for (const [, { lock, rights }] of allAreas) if (lock) modulesByLock[lock] = [...(modulesByLock[lock] ?? []), ...rights]

/** Modules that every internal user has, but no external one. */
const internalOnly: readonly string[] = ['moment']

interface Membership {
  quorlID: number
  states: string
  tmTools: string
  isAdmin: number
}

/**
 * Returns the user's permissions in these hotels. Administrators have all permissions. Pass `actions` to speed up
 * frequent checks in many hotels.
 */
export function rightsTable(db: Database, userID: number, quorlIDs: number[], actions?: Action[]): RightsTable {
  const memberships = db.all<Membership>(
    `SELECT quorlID, states, tmTools, ${isAdminSql('memberships.quorlID')} AS isAdmin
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
  const table: RightsTable = {}
  for (const membership of memberships) {
    table[membership.quorlID] = membership.isAdmin ? allRights(membership) : {}
  }
  for (const { quorlID, module, action } of granted) {
    const modules = table[quorlID]
    if (modules) (modules[module] ??= {})[action] = true
  }
  // Locks take away permissions that the user has in a group, and even those of administrators.
  for (const membership of memberships) removeLockedRights(table[membership.quorlID]!, membership)
  return table
}

function removeLockedRights(modules: RightsTable[string], membership: Membership) {
  for (const state of membership.states.split(',')) {
    for (const module of modulesLockedBy(state, membership)) delete modules[module]
  }
  // External users belong to a department to get its work, not to see its statistics.
  if (membership.states.includes('external') && !membership.isAdmin) {
    delete modules.analytics
    for (const actions of Object.values(modules)) delete actions.statistic
  }
}

function modulesLockedBy(state: string, membership: Membership): readonly string[] {
  if (state === 'noGlitch') return toolsOf(membership)
  if (state === 'external') return internalOnly
  return modulesByLock[state] ?? []
}

/** Returns the modules of the hotel's custom tools. */
const toolsOf = ({ tmTools }: Membership) =>
  (JSON.parse(tmTools) as { accessedType?: string }[]).flatMap(tool => tool.accessedType ?? [])

function allRights(membership: Membership): RightsTable[string] {
  const grant = (actions: readonly string[]) => Object.fromEntries(actions.map(action => [action, true as const]))
  const rights: RightsTable[string] = {}
  for (const [module, actions] of Object.entries(rightsByModule)) rights[module] = grant(actions)
  for (const tool of toolsOf(membership)) rights[tool] = grant(rightsOfTools)
  return rights
}

export const hasRight = (db: Database, userID: number, quorlID: number, module: string, action: Action): boolean =>
  rightsTable(db, userID, [quorlID])[quorlID]?.[module]?.[action] ?? false

/**
 * Returns the hotel's ID as a number. Throws if the user lacks this permission, or can't access the hotel from this
 * device and network.
 */
export function requireRight(request: RequestContext, quorlID: number | string, module: string, action: Action) {
  const allowedQuorlID = requireQuorl(request, quorlID)
  if (!hasRight(request.server.db, sessionOf(request).userID, allowedQuorlID, module, action)) {
    throw new HttpError(403, 'You don’t have permission to do this.')
  }
  return allowedQuorlID
}

/** SQL condition: user ?1 is active in a hotel, and not locked out of the area with this lock. */
export const areaAccessSql = (quorl: string, lock: string) =>
  `EXISTS (SELECT 1 FROM memberships WHERE memberships.quorlID = ${quorl} AND userID = ?1 AND isActivated != '0'
     AND instr(',' || states || ',', ',' || ${lock} || ',') = 0)`

/** Returns those of the hotels in which the user has access to the area with this lock. */
export const quorlsWithArea = (db: Database, userID: number, quorlIDs: number[], lock: Lock): number[] =>
  db
    .all<{ ID: number }>(
      `SELECT ID FROM quorls WHERE ID IN (SELECT value FROM json_each(?2)) AND ${areaAccessSql('quorls.ID', '?3')} ORDER BY ID`,
      userID,
      JSON.stringify(quorlIDs),
      lock,
    )
    .map(({ ID }) => ID)

/**
 * Returns the hotel's ID, or throws if the user is locked out of this area or can't access the hotel from this device
 * and network.
 */
export function requireArea(request: RequestContext, quorlID: number | string, lock: Lock) {
  const allowedQuorlID = requireQuorl(request, quorlID)
  const isOpen = quorlsWithArea(request.server.db, sessionOf(request).userID, [allowedQuorlID], lock).length > 0
  if (!isOpen) throw new HttpError(403, 'Read accesss denied')
  return allowedQuorlID
}

/** SQL condition: user ?1 is an internal user of a hotel. External users see only what they are involved in. */
export const isInternalSql = (quorl: string) => areaAccessSql(quorl, "'external'")

/** SQL: the administrators of all hotels. Former members stay in their groups, but are no longer administrators. */
const administratorsSql = `
  FROM groupMembers JOIN groups ON groups.ID = groupID AND groups.isPublic = 0
    JOIN memberships ON memberships.quorlID = groups.quorlID AND memberships.userID = groupMembers.userID
      AND isActivated != '0'`

/** SQL condition: user ?1 is in the hotel's group of administrators. */
export const isAdminSql = (quorl: string, group = 'Admin') =>
  `${quorl} IN (SELECT groups.quorlID ${administratorsSql} WHERE groupMembers.userID = ?1 AND groups.name = '${group}')`

export const adminsOf = (db: Database, quorlID: number): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT groupMembers.userID ${administratorsSql}
       WHERE groups.quorlID = ? AND groups.name = 'Admin' ORDER BY groupMembers.userID`,
      quorlID,
    )
    .map(({ userID }) => userID)

export const isAdmin = (db: Database, userID: number, quorlID: number): boolean =>
  !!db.get(`SELECT 1 WHERE ${isAdminSql('?2')}`, userID, quorlID)

export const isMainAdmin = (db: Database, userID: number, quorlID: number): boolean =>
  !!db.get(`SELECT 1 WHERE ${isAdminSql('?2', 'MainAdmin')}`, userID, quorlID)
