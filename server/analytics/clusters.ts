import type { Answer, Id } from '../../api/common.ts'
import type { AnalyticsArea, AnalyticsAreas, SaveAnalyticsArea } from '../../api/analytics/statistics.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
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

function toolsByID(named: NamedRow[], type: NamedRow['type']): AnalyticsArea['users'] {
  const ofType = named.filter(one => one.type === type)
  return ofType.length ? Object.fromEntries(ofType.map(({ ID, tools }) => [ID, tools])) : []
}

const namedIn = (type: NamedRow['type'], chosen: AnalyticsArea['users']) =>
  Object.entries(chosen).map(([ID, tools]) => ({ type, ID: Number(ID), tools }))

type Content = NonNullable<SaveAnalyticsArea['former']>

/** Splits a cluster into its parts: the name, each hotel, and each user or group with their tools. */
const splitIntoParts = ({ name, quorls, users, groups }: Content) =>
  new Map<string, string>([
    ['name', name.trim()],
    ...quorls.map(ID => [`quorl ${ID}`, ''] as const),
    ...[...namedIn('user', users), ...namedIn('group', groups)].map(
      ({ type, ID, tools }) => [`${type} ${ID}`, JSON.stringify(tools.toSorted())] as const,
    ),
  ])

/** Three-way merge: applies the user's changes since `former` to the current cluster. */
function mergeWithLatest(changes: Content, former: Content, { name, quorls, named }: ClusterRow): Content {
  const [wanted, found] = [splitIntoParts(changes), splitIntoParts(former)]
  const now = splitIntoParts({
    name,
    quorls: quorls.map(({ ID }) => ID),
    users: toolsByID(named, 'user'),
    groups: toolsByID(named, 'group'),
  })
  const parts = [...new Set([...now.keys(), ...wanted.keys()])].flatMap(key => {
    const value = (wanted.get(key) === found.get(key) ? now : wanted).get(key)
    return value === undefined ? [] : [{ key, value }]
  })
  const inside = (type: string) =>
    parts.flatMap(({ key, value }) =>
      key.startsWith(`${type} `) ? [[key.slice(type.length + 1), value] as const] : [],
    )
  const people = (type: string) => Object.fromEntries(inside(type).map(([ID, tools]) => [ID, JSON.parse(tools)]))
  return {
    name: parts.find(({ key }) => key === 'name')!.value,
    quorls: inside('quorl').map(([ID]) => ID),
    users: people('user'),
    groups: people('group'),
  }
}

/** Routes for clusters: hotels that are analysed together, and the users who have access to their metrics. */
export function clusterRoutes(app: FastifyInstance) {
  const { db } = app

  /**
   * Returns a cluster as this user may see it. Users who have no hotel of their own in the cluster see its hotels, but
   * not who else has access.
   */
  function visibleArea({ ID, name, quorls, named }: ClusterRow, own: Set<number>): AnalyticsArea {
    const count = quorls.filter(quorl => own.has(quorl.ID)).length
    if (!count) return { ID, name, quorls, users: [], groups: [] }
    return {
      ID,
      name,
      quorls,
      users: toolsByID(named, 'user'),
      groups: toolsByID(named, 'group'),
      named: named.map(({ tools: _, ...one }) => one),
      mayChange: count === quorls.length ? 'all' : 'hotels',
    }
  }

  app.get('/analytics/areas.json', (request): AnalyticsAreas => {
    const own = managedQuorls(request)
    const rows = db.all<{ ID: number }>(
      `SELECT ID FROM analyticsAreas
       WHERE ID IN (SELECT areaID FROM analyticsAreaPeople WHERE ${givesAccessSql})
         OR ID IN (SELECT areaID FROM analyticsAreaQuorls WHERE quorlID IN (SELECT value FROM json_each(?2)))
       ORDER BY folded(name), ID`,
      sessionOf(request).userID,
      JSON.stringify([...own]),
    )
    return { success: true, areas: rows.map(({ ID }) => visibleArea(clusterRow(db, ID)!, own)) }
  })

  /**
   * Loads a cluster if the user manages at least one of its hotels. `foreign` contains the IDs of the hotels that they
   * don't manage.
   */
  function requireCluster(areaID: Id, managed: Set<number>) {
    const area = clusterRow(db, Number(areaID))
    if (!area?.quorls.some(({ ID }) => managed.has(ID))) throw new HttpError(403, 'You are not allowed to do this.')
    return { ...area, foreign: area.quorls.map(({ ID }) => ID).filter(ID => !managed.has(ID)) }
  }

  /**
   * Returns a check for the users and groups that may have access: those whom the user can see, and those who had it
   * before.
   */
  function createSelectableCheck(request: FastifyRequest, former: NamedRow[] = []) {
    const session = sessionOf(request)
    const quorlIDs = quorlsWithArea(db, session.userID, directoryQuorls(db, session).open, 'noMembers')
    const rows = db.all<Pick<NamedRow, 'type' | 'ID'>>(
      `SELECT 'group' AS type, ID FROM groups WHERE quorlID IN (SELECT value FROM json_each(?1))
       UNION SELECT 'user', userID FROM memberships
       WHERE quorlID IN (SELECT value FROM json_each(?1)) AND isActivated != '0'`,
      JSON.stringify(quorlIDs),
    )
    const keys = new Set([...rows, ...former].map(({ type, ID }) => `${type} ${ID}`))
    return ({ type, ID }: Pick<NamedRow, 'type' | 'ID'>) => keys.has(`${type} ${ID}`)
  }

  /** Changes a cluster, and invalidates the cached access of all users concerned. */
  function changeAndInvalidate(quorlIDs: number[], areaID: number | undefined, change: () => number | undefined) {
    db.transaction(() => {
      const before = areaID ? usersWithAccess(db, areaID) : []
      const changed = change()
      const after = changed ? usersWithAccess(db, changed) : []
      for (const userID of new Set([...before, ...after])) invalidateClientCacheOf(db, ['figures'], userID)
      invalidateClientCache(db, ['figures'], quorlIDs)
    })
  }

  app.post('/analytics/areaSave', { schema: { body: saveSchema } }, (request): Answer => {
    const { areaID, former: found } = request.body
    const own = managedQuorls(request)
    const former = areaID === undefined ? undefined : requireCluster(areaID, own)
    const { users, groups, ...requested } =
      former && found ? mergeWithLatest(request.body, found, former) : request.body
    const foreign = former?.foreign ?? []
    const requestedHotels = new Set(requested.quorls.map(Number))
    if ([...requestedHotels].some(ID => !own.has(ID) && !foreign.includes(ID))) {
      throw new HttpError(403, 'You can only choose hotels where you are allowed to see all figures')
    }
    const quorlIDs = [...new Set([...requestedHotels, ...foreign])]
    if (!quorlIDs.length) throw new HttpError(400, 'Please choose a hotel')
    const name = requested.name.trim()
    if (!name) throw new HttpError(400, 'Please enter a name')

    const isKnown = createSelectableCheck(request, former?.named)
    const wish = { name, named: [...namedIn('user', users), ...namedIn('group', groups)].filter(isKnown) }
    // Whoever has access to a cluster sees the metrics of all its hotels. So only users who manage all of them may
    // change who has access.
    const { name: title, named } = former && foreign.length ? former : wish
    const place = { areaID: former?.ID, createrID: sessionOf(request).userID }
    if (!isWithinQuota(db, named, place)) {
      throw new HttpError(
        409,
        'Your clusters name too many people. Please choose groups, or delete some clusters first.',
      )
    }
    const all = [...quorlIDs, ...(former?.quorls ?? []).map(({ ID }) => ID)]
    changeAndInvalidate(all, former?.ID, () => writeCluster(db, { name: title, quorlIDs, named }, place))
    return { success: true }
  })

  app.post(
    '/analytics/areaDelete',
    { schema: { body: objectSchema<{ areaID: Id }>({ areaID: idSchema }) } },
    (request): Answer => {
      const { ID, quorls, foreign } = requireCluster(request.body.areaID, managedQuorls(request))
      if (foreign.length)
        throw new HttpError(403, 'This cluster also has hotels managed by others. You can only remove your own.')
      const quorlIDs = quorls.map(quorl => quorl.ID)
      changeAndInvalidate(quorlIDs, ID, () => void db.run('DELETE FROM analyticsAreas WHERE ID = ?', ID))
      return { success: true }
    },
  )
}
