import type { Database } from '../core/data/database.ts'
import { day, hour, unixNow } from '../core/time/time.ts'
import { tasksList } from '../tasks/kinds.ts'
import { dayIDOf } from '../tasks/series/dayIDs.ts'
import { insertAll, withoutIndexes, type Row } from './bulk.ts'
import { createRandom } from './random.ts'

interface House {
  quorlID: number
  people: number[]
  nodes: Record<string, number[]>
}

const titles: Record<string, string[]> = {
  TASK: ['Prepare the conference', 'Order flowers', 'Call the laundry', 'Check the offer', 'Clean the filters'],
  REPAIR: ['Tap drips', 'Lamp is out', 'Door sticks', 'Heating stays cold', 'Television has no picture'],
  GUEST: ['Extra towels', 'Wake-up call', 'Taxi', 'Late check-out', 'Iron and board'],
}
const lists: [type: string, list: string, tree: string][] = [
  ['TASK', tasksList.list, 'taskCategories'],
  ['REPAIR', 'repair', 'repairTypes'],
  ['GUEST', 'guest', 'guestTypes'],
]

const choices = {
  finishType: 'one',
  needsAcception: false,
  needsEvaluation: false,
  needsResult: false,
  recipientEdit: false,
  privateResult: false,
  tags: [],
  observers: {},
  notificationConfig: {},
  reminder: {},
}

/** Years of work in a large chain: most of it done, some of it waiting. */
export function fillManyTasks(db: Database, count = 100_000) {
  const random = createRandom(7)
  const now = unixNow()
  const houses = db
    .all<{ quorlID: number }>('SELECT ID AS quorlID FROM quorls')
    .map(({ quorlID }) => readHouse(db, quorlID))
  const checklistID = db.get<{ ID: number }>('SELECT ID FROM checklists ORDER BY ID LIMIT 1')!.ID
  const entries = Array.from({ length: count }, () => {
    const isDone = !random.once(10)
    return { isDone, createTime: now - random.below(isDone ? 700 * 24 : 20 * 24) * hour }
  }).sort((a, b) => a.createTime - b.createTime)

  const tables = ['taskVersions', 'tasks', 'taskDays', 'taskRecipients', 'taskHistory'] as const
  const lastID = (table: string) =>
    db.get<{ last: number }>('SELECT seq AS last FROM sqlite_sequence WHERE name = ?', table)!.last
  const [lastVersion, lastTask, lastEvent] = tables.slice(0, 3).map(lastID) as [number, number, number]

  /** An entry's rows, one for each of the tables; only what is done has a history. */
  function rowsOf({ isDone, createTime }: (typeof entries)[number], at: number): Row[] {
    const { quorlID, people, nodes } = random.pick(houses)
    const [type, list, tree] = lists[at % 10 < 5 ? 0 : at % 10 < 8 ? 1 : 2]!
    const [createrID, recipientID] = [random.pick(people), random.pick(people)]
    const deadline = type === 'TASK' ? createTime + (1 + random.below(10)) * day : 0
    const state = isDone ? 'done' : random.once(3) ? 'inProcess' : 'inProgress'
    const since = isDone ? Math.min(now, createTime + random.below(5 * 24) * hour) : createTime
    const [versionID, taskID, eventID] = [lastVersion + at + 1, lastTask + at + 1, lastEvent + at + 1]
    const common = {
      type,
      createrID,
      createTime,
      priority: random.below(4),
      isPublic: random.once(8) ? 0 : 1,
      categoryID: random.pick(nodes[tree] ?? [0]) || null,
      locationID: random.pick(nodes.locations ?? [0]) || null,
    }
    const version = {
      ID: versionID,
      title: `${random.pick(titles[type]!)} (${at})`,
      text: '<p>As agreed.</p>',
      checklistID: random.once(5) ? checklistID : null,
      options: JSON.stringify({ ...choices, recipients: { user: [recipientID], group: [] } }),
    }
    const dayID = deadline ? dayIDOf(Math.floor(deadline / day)) : 0
    return [
      { ...version, ...common },
      { ID: taskID, quorlID, list, versionID },
      { eventID, taskID, dayID, versionID, deadline, state, stateTime: since, quorlID, list, ...common },
      { eventID, userID: recipientID, state, since },
      ...(isDone
        ? [{ eventID, userID: recipientID, createrID: recipientID, action: 'do', state: 'done', createTime: since }]
        : []),
    ]
  }

  withoutIndexes(db, [...tables], () => {
    for (let start = 0; start < count; start += atOnce) {
      const rows = entries.slice(start, start + atOnce).map((entry, at) => rowsOf(entry, start + at))
      tables.forEach((table, at) =>
        insertAll(
          db,
          table,
          rows.flatMap(row => row.slice(at, at + 1)),
        ),
      )
    }
  })
}

const atOnce = 10_000

function readHouse(db: Database, quorlID: number): House {
  const nodes = db.all<{ ID: number; tree: string }>(
    'SELECT ID, tree FROM treeNodes WHERE quorlID = ? AND parentID IS NOT NULL',
    quorlID,
  )
  return {
    quorlID,
    people: db
      .all<{ userID: number }>('SELECT userID FROM memberships WHERE quorlID = ?', quorlID)
      .map(({ userID }) => userID),
    nodes: Object.fromEntries(
      [...Map.groupBy(nodes, node => node.tree)].map(([tree, rows]) => [tree, rows.map(({ ID }) => ID)]),
    ),
  }
}
