import type { Answer, Id } from '../../api/common.ts'
import type { AnalyticsArea, AnalyticsAreas, SaveAnalyticsArea } from '../../api/analytics/statistics.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { directoryQuorls, nameStale, nameStaleFor } from '../core/house/directory.ts'
import { letInto } from '../core/house/rights.ts'
import { sessionOf } from '../core/house/access.ts'
import { Refusal } from '../core/refusal.ts'
import { id, record, text } from '../core/requests/schemas.ts'
import { areaRow, hasRoom, peopleOfArea, writeArea, type AreaRow, type NamedRow } from './areaRows.ts'
import { managedQuorls, namesPerson } from './rights.ts'

const people = {
  anyOf: [
    {
      type: 'object',
      maxProperties: 1000,
      propertyNames: { pattern: '^[1-9][0-9]{0,14}$' },
      additionalProperties: { type: 'array', items: text(100, 1), maxItems: 100, uniqueItems: true },
    },
    { type: 'array', maxItems: 0 },
  ],
}
const content = {
  name: text(200, 1),
  quorls: { type: 'array', items: id, maxItems: 1000 },
  users: people,
  groups: people,
}
const saved = record<SaveAnalyticsArea>(content, { areaID: id, former: record(content) })

function toolsByID(named: NamedRow[], type: NamedRow['type']): AnalyticsArea['users'] {
  const ofType = named.filter(one => one.type === type)
  return ofType.length ? Object.fromEntries(ofType.map(({ ID, tools }) => [ID, tools])) : []
}

const namedIn = (type: NamedRow['type'], chosen: AnalyticsArea['users']) =>
  Object.entries(chosen).map(([ID, tools]) => ({ type, ID: Number(ID), tools }))

type Content = NonNullable<SaveAnalyticsArea['former']>

/** By what it holds: its name, each hotel, and each person or group with her tools. */
const partsOf = ({ name, quorls, users, groups }: Content) =>
  new Map<string, string>([
    ['name', name.trim()],
    ...quorls.map(ID => [`quorl ${ID}`, ''] as const),
    ...[...namedIn('user', users), ...namedIn('group', groups)].map(
      ({ type, ID, tools }) => [`${type} ${ID}`, JSON.stringify(tools.toSorted())] as const,
    ),
  ])

/** Her changes, and what others have changed while she made them. */
function withLatest(wish: Content, former: Content, { name, quorls, named }: AreaRow): Content {
  const [wanted, found] = [partsOf(wish), partsOf(former)]
  const now = partsOf({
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

/** Clusters: hotels that are analysed together, and who may do so. */
export function areas(app: FastifyInstance) {
  const { db } = app

  /** Who is only named in it learns which hotels it holds, and not who else is named. */
  function shown({ ID, name, quorls, named }: AreaRow, own: Set<number>): AnalyticsArea {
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
       WHERE ID IN (SELECT areaID FROM analyticsAreaPeople WHERE ${namesPerson})
         OR ID IN (SELECT areaID FROM analyticsAreaQuorls WHERE quorlID IN (SELECT value FROM json_each(?2)))
       ORDER BY folded(name), ID`,
      sessionOf(request).userID,
      JSON.stringify([...own]),
    )
    return { success: true, areas: rows.map(({ ID }) => shown(areaRow(db, ID)!, own)) }
  })

  /** One with a hotel of hers, and which of its hotels are not. */
  function openArea(areaID: Id, own: Set<number>) {
    const area = areaRow(db, Number(areaID))
    if (!area?.quorls.some(({ ID }) => own.has(ID))) throw new Refusal(403, 'You are not allowed to do this.')
    return { ...area, foreign: area.quorls.map(({ ID }) => ID).filter(ID => !own.has(ID)) }
  }

  /** The people and groups with whom she works, and those who were named before. */
  function choosable(request: FastifyRequest, former: NamedRow[] = []) {
    const session = sessionOf(request)
    const quorlIDs = letInto(db, session.userID, directoryQuorls(db, session).open, 'noMembers')
    const rows = db.all<Pick<NamedRow, 'type' | 'ID'>>(
      `SELECT 'group' AS type, ID FROM groups WHERE quorlID IN (SELECT value FROM json_each(?1))
       UNION SELECT 'user', userID FROM memberships
       WHERE quorlID IN (SELECT value FROM json_each(?1)) AND isActivated != '0'`,
      JSON.stringify(quorlIDs),
    )
    const keys = new Set([...rows, ...former].map(({ type, ID }) => `${type} ${ID}`))
    return ({ type, ID }: Pick<NamedRow, 'type' | 'ID'>) => keys.has(`${type} ${ID}`)
  }

  /** Makes a change, and lets everybody know for whom other figures are open now. */
  function changing(quorlIDs: number[], areaID: number | undefined, change: () => number | undefined) {
    db.transaction(() => {
      const before = areaID ? peopleOfArea(db, areaID) : []
      const changed = change()
      const after = changed ? peopleOfArea(db, changed) : []
      for (const userID of new Set([...before, ...after])) nameStaleFor(db, ['figures'], userID)
      nameStale(db, ['figures'], quorlIDs)
    })
  }

  app.post('/analytics/areaSave', { schema: { body: saved } }, (request): Answer => {
    const { areaID, former: found } = request.body
    const own = managedQuorls(request)
    const former = areaID === undefined ? undefined : openArea(areaID, own)
    const { users, groups, ...wished } = former && found ? withLatest(request.body, found, former) : request.body
    const foreign = former?.foreign ?? []
    const wanted = new Set(wished.quorls.map(Number))
    if ([...wanted].some(ID => !own.has(ID) && !foreign.includes(ID))) {
      throw new Refusal(403, 'You can only choose hotels where you are allowed to see all figures')
    }
    const quorlIDs = [...new Set([...wanted, ...foreign])]
    if (!quorlIDs.length) throw new Refusal(400, 'Please choose a hotel')
    const name = wished.name.trim()
    if (!name) throw new Refusal(400, 'Please enter a name')

    const isKnown = choosable(request, former?.named)
    const wish = { name, named: [...namedIn('user', users), ...namedIn('group', groups)].filter(isKnown) }
    // Whoever is named sees all of its hotels, so only who has the right in all of them decides who that is.
    const { name: title, named } = former && foreign.length ? former : wish
    const place = { areaID: former?.ID, createrID: sessionOf(request).userID }
    if (!hasRoom(db, named, place)) {
      throw new Refusal(409, 'Your clusters name too many people. Please choose groups, or delete some clusters first.')
    }
    const all = [...quorlIDs, ...(former?.quorls ?? []).map(({ ID }) => ID)]
    changing(all, former?.ID, () => writeArea(db, { name: title, quorlIDs, named }, place))
    return { success: true }
  })

  app.post('/analytics/areaDelete', { schema: { body: record<{ areaID: Id }>({ areaID: id }) } }, (request): Answer => {
    const { ID, quorls, foreign } = openArea(request.body.areaID, managedQuorls(request))
    if (foreign.length)
      throw new Refusal(403, 'This cluster also has hotels managed by others. You can only remove your own.')
    const quorlIDs = quorls.map(quorl => quorl.ID)
    changing(quorlIDs, ID, () => void db.run('DELETE FROM analyticsAreas WHERE ID = ?', ID))
    return { success: true }
  })
}
