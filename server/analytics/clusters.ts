import type { Answer, Id } from '../../api/common.ts'
import type { AnalyticsArea, AnalyticsAreas, AnalyticsTool, SaveAnalyticsArea } from '../../api/analytics/statistics.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { directoryQuorls, invalidateClientCache, invalidateClientCacheOf } from '../core/org/directory.ts'
import { quorlsWithArea } from '../core/org/rights.ts'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../core/requests/schemas.ts'
import {
  clusterRow,
  isWithinQuota,
  usersWithAccess,
  writeCluster,
  type ClusterRow,
  type NamedRow,
} from './clusterRows.ts'
import { managedQuorls, givesAccessSql } from './rights.ts'

const peopleSchema = {
  anyOf: [
    {
      type: 'object',
      maxProperties: 1000,
      propertyNames: { pattern: '^[1-9][0-9]{0,14}$' },
      additionalProperties: { type: 'array', items: stringSchema(100, 1), maxItems: 100, uniqueItems: true },
    },
    { type: 'array', maxItems: 0 },
  ],
}
const clusterProperties = {
  name: stringSchema(200, 1),
  quorls: { type: 'array', items: idSchema, maxItems: 1000 },
  users: peopleSchema,
  groups: peopleSchema,
}
const saveSchema = objectSchema<SaveAnalyticsArea>(clusterProperties, {
  areaID: idSchema,
  former: objectSchema(clusterProperties),
})

/** Returns the tools of the users or groups in a cluster, by ID. Empty lists are arrays, as in requests. */
function toolsByID(named: NamedRow[], type: NamedRow['type']): AnalyticsArea['users'] {
  const rows = named.filter(row => row.type === type)
  return rows.length ? Object.fromEntries(rows.map(({ ID, tools }) => [ID, tools])) : []
}

type Content = NonNullable<SaveAnalyticsArea['former']>

/** Returns the users and groups in a request, each with their tools. */
const namedIn = ({ users, groups }: Pick<Content, 'users' | 'groups'>) => [
  ...Object.entries(users).map(([ID, tools]) => ({ type: 'user' as const, ID: Number(ID), tools })),
  ...Object.entries(groups).map(([ID, tools]) => ({ type: 'group' as const, ID: Number(ID), tools })),
]

/**
 * Splits a cluster into its parts: the name, each hotel ("quorl 3"), each user ("user 12") or group ("group 4"), and each
 * of their tools ("user 12 tasks2").
 */
function splitIntoParts(cluster: Content): Map<string, string> {
  const parts = new Map([['name', cluster.name.trim()]])
  for (const ID of cluster.quorls) parts.set(`quorl ${ID}`, '')
  for (const { type, ID, tools } of namedIn(cluster)) {
    parts.set(`${type} ${ID}`, '')
    for (const tool of tools) parts.set(`${type} ${ID} ${tool}`, tool)
  }
  return parts
}

/** The reverse of `splitIntoParts()`. Leaves out the tools of users and groups that were removed. */
function joinParts(parts: Map<string, string>): Content {
  const users: Record<string, AnalyticsTool[]> = {}
  const groups: Record<string, AnalyticsTool[]> = {}
  const quorls: Id[] = []
  for (const [key, tool] of parts) {
    const [type, ID = ''] = key.split(' ')
    if (type === 'quorl') quorls.push(ID)
    if (type !== 'user' && type !== 'group') continue
    const people = type === 'user' ? users : groups
    if (tool) people[ID]?.push(tool)
    else people[ID] = []
  }
  return { name: parts.get('name')!, quorls, users, groups }
}

/** Three-way merge: applies the user's changes since `former` to the current cluster. */
function mergeWithLatest(changes: Content, former: Content, { name, quorls, named }: ClusterRow): Content {
  const changedParts = splitIntoParts(changes)
  const formerParts = splitIntoParts(former)
  const currentParts = splitIntoParts({
    name,
    quorls: quorls.map(({ ID }) => ID),
    users: toolsByID(named, 'user'),
    groups: toolsByID(named, 'group'),
  })
  const mergedParts = new Map<string, string>()
  for (const key of new Set([...currentParts.keys(), ...changedParts.keys()])) {
    const isUnchanged = changedParts.get(key) === formerParts.get(key)
    const value = isUnchanged ? currentParts.get(key) : changedParts.get(key)
    if (value !== undefined) mergedParts.set(key, value)
  }
  return joinParts(mergedParts)
}

/**
 * Returns a cluster as this user may see it. Users who have no hotel of their own in the cluster see its hotels, but not
 * who else has access.
 */
function visibleArea({ ID, name, quorls, named }: ClusterRow, managedIDs: Set<number>): AnalyticsArea {
  const managedCount = quorls.filter(quorl => managedIDs.has(quorl.ID)).length
  if (!managedCount) return { ID, name, quorls, users: [], groups: [] }
  return {
    ID,
    name,
    quorls,
    users: toolsByID(named, 'user'),
    groups: toolsByID(named, 'group'),
    named: named.map(({ tools: _, ...userOrGroup }) => userOrGroup),
    mayChange: managedCount === quorls.length ? 'all' : 'hotels',
  }
}

/**
 * Loads a cluster if the user manages at least one of its hotels. `foreignIDs` contains the hotels that they don't
 * manage.
 */
function requireCluster(db: Database, areaID: Id, managedIDs: Set<number>): ClusterRow & { foreignIDs: number[] } {
  const area = clusterRow(db, Number(areaID))
  if (!area) throw new HttpError(404, 'This no longer exists.')
  if (!area.quorls.some(({ ID }) => managedIDs.has(ID)))
    throw new HttpError(403, 'You don’t have permission to do this.')
  return { ...area, foreignIDs: area.quorls.map(({ ID }) => ID).filter(ID => !managedIDs.has(ID)) }
}

/**
 * Returns a check for the users and groups that may have access: those whom the user can see, and those who had it
 * before.
 */
function createSelectableCheck(request: FastifyRequest, previous: NamedRow[] = []) {
  const { db } = request.server
  const session = sessionOf(request)
  const quorlIDs = quorlsWithArea(db, session.userID, directoryQuorls(db, session).quorlIDs, 'noMembers')
  const visibleRows = db.all<Pick<NamedRow, 'type' | 'ID'>>(
    `SELECT 'group' AS type, ID FROM groups WHERE quorlID IN (SELECT value FROM json_each(?1))
     UNION SELECT 'user', userID FROM memberships
     WHERE quorlID IN (SELECT value FROM json_each(?1)) AND isActivated != '0'`,
    JSON.stringify(quorlIDs),
  )
  const keys = new Set([...visibleRows, ...previous].map(({ type, ID }) => `${type} ${ID}`))
  return ({ type, ID }: Pick<NamedRow, 'type' | 'ID'>) => keys.has(`${type} ${ID}`)
}

/** Changes a cluster, and invalidates the cached access of all users concerned. `change` returns the ID, if any is left. */
function changeAndInvalidate(
  db: Database,
  quorlIDs: number[],
  areaID: number | undefined,
  change: () => number | undefined,
) {
  db.transaction(() => {
    const usersBefore = areaID ? usersWithAccess(db, areaID) : []
    const changedID = change()
    const usersAfter = changedID ? usersWithAccess(db, changedID) : []
    for (const userID of new Set([...usersBefore, ...usersAfter])) invalidateClientCacheOf(db, ['figures'], userID)
    invalidateClientCache(db, ['figures'], quorlIDs)
  })
}

function saveCluster(request: FastifyRequest<{ Body: SaveAnalyticsArea }>): Answer {
  const { db } = request.server
  const { areaID, former } = request.body
  const managedIDs = managedQuorls(request)
  const current = areaID === undefined ? undefined : requireCluster(db, areaID, managedIDs)
  const requested = current && former ? mergeWithLatest(request.body, former, current) : request.body

  const foreignIDs = current?.foreignIDs ?? []
  const requestedIDs = requested.quorls.map(Number)
  if (!requestedIDs.every(ID => managedIDs.has(ID) || foreignIDs.includes(ID))) {
    throw new HttpError(403, 'You can only choose hotels where you have access to all figures')
  }
  // Users can't remove the hotels of others.
  const quorlIDs = [...new Set([...requestedIDs, ...foreignIDs])]
  if (!quorlIDs.length) throw new HttpError(400, 'Please choose a hotel')
  const name = requested.name.trim()
  if (!name) throw new HttpError(400, 'Please enter a name')

  const isSelectable = createSelectableCheck(request, current?.named)
  // Whoever has access to a cluster sees the metrics of all its hotels. So only users who manage all of them may change
  // who has access, and the name. Others can only add and remove their own hotels.
  const changesOnlyHotels = current && foreignIDs.length > 0
  const cluster = changesOnlyHotels ? current : { name, named: namedIn(requested).filter(isSelectable) }

  const origin = { areaID: current?.ID, createrID: sessionOf(request).userID }
  if (!isWithinQuota(db, cluster.named, origin)) {
    throw new HttpError(
      409,
      'Your clusters include too many people. Please choose groups, or delete some clusters first.',
    )
  }
  const previousIDs = (current?.quorls ?? []).map(({ ID }) => ID)
  changeAndInvalidate(db, [...quorlIDs, ...previousIDs], current?.ID, () =>
    writeCluster(db, { name: cluster.name, quorlIDs, named: cluster.named }, origin),
  )
  return { success: true }
}

function deleteCluster(request: FastifyRequest<{ Body: { areaID: Id } }>): Answer {
  const { db } = request.server
  const { ID, quorls, foreignIDs } = requireCluster(db, request.body.areaID, managedQuorls(request))
  if (foreignIDs.length) {
    throw new HttpError(403, 'This cluster also has hotels managed by others. You can only remove your own.')
  }
  const quorlIDs = quorls.map(quorl => quorl.ID)
  changeAndInvalidate(db, quorlIDs, ID, () => {
    db.run('DELETE FROM analyticsAreas WHERE ID = ?', ID)
    return undefined
  })
  return { success: true }
}

/** Routes for clusters: hotels that are analysed together, and the users who have access to their metrics. */
export function clusterRoutes(app: FastifyInstance) {
  const { db } = app

  app.get('/analytics/areas.json', (request): AnalyticsAreas => {
    const managedIDs = managedQuorls(request)
    const rows = db.all<{ ID: number }>(
      `SELECT ID FROM analyticsAreas
       WHERE ID IN (SELECT areaID FROM analyticsAreaPeople WHERE ${givesAccessSql})
         OR ID IN (SELECT areaID FROM analyticsAreaQuorls WHERE quorlID IN (SELECT value FROM json_each(?2)))
       ORDER BY folded(name), ID`,
      sessionOf(request).userID,
      JSON.stringify([...managedIDs]),
    )
    return { success: true, areas: rows.map(({ ID }) => visibleArea(clusterRow(db, ID)!, managedIDs)) }
  })

  app.post('/analytics/areaSave', { schema: { body: saveSchema } }, saveCluster)

  app.post(
    '/analytics/areaDelete',
    { schema: { body: objectSchema<{ areaID: Id }>({ areaID: idSchema }) } },
    deleteCluster,
  )
}
