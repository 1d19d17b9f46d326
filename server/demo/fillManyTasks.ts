import type { Database } from '../core/data/database.ts'
import { secondsPerDay, secondsPerHour, unixNow } from '../core/time/time.ts'
import { tasksList } from '../tasks/taskLists.ts'
import { dayIDOf } from '../tasks/series/dayIDs.ts'
import { insertEntries } from './manyEntries.ts'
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

/** Adds years of tasks for benchmarks. Most of them are done. */
export function fillManyTasks(db: Database, count = 100_000) {
  const random = createRandom(7)
  const now = unixNow()
  const houses = db
    .all<{ quorlID: number }>('SELECT ID AS quorlID FROM quorls')
    .map(({ quorlID }) => readHouse(db, quorlID))
  const checklistID = db.get<{ ID: number }>('SELECT ID FROM checklists ORDER BY ID LIMIT 1')!.ID
  const entries = Array.from({ length: count }, () => {
    const isDone = !random.once(10)
    return { isDone, createTime: now - random.below(isDone ? 700 * 24 : 20 * 24) * secondsPerHour }
  }).sort((a, b) => a.createTime - b.createTime)

  insertEntries(db, count, at => {
    const { isDone, createTime } = entries[at]!
    const { quorlID, people, nodes } = random.pick(houses)
    const [type, list, tree] = lists[at % 10 < 5 ? 0 : at % 10 < 8 ? 1 : 2]!
    const [createrID, recipientID] = [random.pick(people), random.pick(people)]
    const deadline = type === 'TASK' ? createTime + (1 + random.below(10)) * secondsPerDay : 0
    const state = isDone ? 'done' : random.once(3) ? 'inProcess' : 'inProgress'
    return {
      quorlID,
      list,
      type,
      createrID,
      createTime,
      recipientID,
      state,
      since: isDone ? Math.min(now, createTime + random.below(5 * 24) * secondsPerHour) : createTime,
      deadline,
      dayID: deadline ? dayIDOf(Math.floor(deadline / secondsPerDay)) : 0,
      priority: random.below(4),
      isPublic: random.once(8) ? 0 : 1,
      categoryID: random.pick(nodes[tree] ?? [0]) || null,
      locationID: random.pick(nodes.locations ?? [0]) || null,
      title: `${random.pick(titles[type]!)} (${at})`,
      text: '<p>As agreed.</p>',
      checklistID: random.once(5) ? checklistID : null,
    }
  })
}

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
