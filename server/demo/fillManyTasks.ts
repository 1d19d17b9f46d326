import type { Database } from '../core/data/database.ts'
import { secondsPerDay, secondsPerHour, unixNow } from '../core/time/time.ts'
import { tasksList } from '../tasks/taskLists.ts'
import { dayIDOf } from '../tasks/series/dayIDs.ts'
import { insertEntries, type PlainEntry } from './manyEntries.ts'
import { createRandom } from './random.ts'

interface Hotel {
  quorlID: number
  /** IDs of all members. */
  people: number[]
  /** IDs of the nodes of each tree. */
  nodes: Record<string, number[]>
}

const titles: Record<string, string[]> = {
  TASK: ['Prepare the conference', 'Order flowers', 'Call the laundry', 'Check the offer', 'Clean the filters'],
  REPAIR: ['Tap drips', 'Lamp is out', 'Door sticks', 'Heating stays cold', 'Television has no picture'],
  GUEST: ['Extra towels', 'Wake-up call', 'Taxi', 'Late check-out', 'Iron and board'],
}
const task = { type: 'TASK', list: tasksList.list, tree: 'taskCategories' }
const repair = { type: 'REPAIR', list: 'repair', tree: 'repairTypes' }
const guestRequest = { type: 'GUEST', list: 'guest', tree: 'guestTypes' }
/** The kinds of entries, in the proportion in which they are added. */
const kinds = [task, task, task, task, task, repair, repair, repair, guestRequest, guestRequest]

/** Adds years of tasks for benchmarks. Most of them are done. */
export function fillManyTasks(db: Database, count = 100_000) {
  const random = createRandom(7)
  const now = unixNow()
  const quorls = db.all<{ quorlID: number }>('SELECT ID AS quorlID FROM quorls')
  const hotels = quorls.map(({ quorlID }) => readHotel(db, quorlID))
  const checklistID = db.get<{ ID: number }>('SELECT ID FROM checklists ORDER BY ID LIMIT 1')!.ID
  const entries = Array.from({ length: count }, () => {
    const isDone = !random.once(10)
    const maxAgeHours = isDone ? 700 * 24 : 20 * 24
    return { isDone, createTime: now - random.below(maxAgeHours) * secondsPerHour }
  })
  entries.sort((a, b) => a.createTime - b.createTime)

  insertEntries(db, count, index => {
    const { isDone, createTime } = entries[index]!
    const { quorlID, people, nodes } = random.pick(hotels)
    const { type, list, tree } = kinds[index % kinds.length]!
    const createrID = random.pick(people)
    const recipientID = random.pick(people)
    const deadline = type === 'TASK' ? createTime + (1 + random.below(10)) * secondsPerDay : 0
    let state: PlainEntry['state'] = 'done'
    if (!isDone) state = random.once(3) ? 'inProcess' : 'inProgress'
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
      title: `${random.pick(titles[type]!)} (${index})`,
      text: '<p>As agreed.</p>',
      checklistID: random.once(5) ? checklistID : null,
    }
  })
}

function readHotel(db: Database, quorlID: number): Hotel {
  const nodes: Hotel['nodes'] = {}
  const nodeRows = db.all<{ ID: number; tree: string }>(
    'SELECT ID, tree FROM treeNodes WHERE quorlID = ? AND parentID IS NOT NULL',
    quorlID,
  )
  for (const { ID, tree } of nodeRows) (nodes[tree] ??= []).push(ID)
  const members = db.all<{ userID: number }>('SELECT userID FROM memberships WHERE quorlID = ?', quorlID)
  return { quorlID, people: members.map(({ userID }) => userID), nodes }
}
