import type { TmToolRecord } from '../../api/directory.ts'
import type { Database } from '../core/database.ts'
import { Refusal } from '../core/refusal.ts'
import type { Action, locks as allLocks } from '../core/rights.ts'
import type { TreeName } from '../core/trees.ts'

/** What the entries of one list have in common. */
export interface TaskList {
  /** Its word in the database; a tool's is the task type of the tool. */
  list: string
  /** The state of people who are kept out. */
  lock: keyof typeof allLocks
  /** Where its rights stand. */
  module: string
  createOwn: Action
  createForOthers: Action
  tree?: TreeName
  /** Ordered by deadline; all others by what is most pressing. */
  byDeadline?: true
  /** Its entries are numbered for those who speak of them on the phone. */
  hasTickets?: true
  tool?: TmToolRecord
}

const orders = { createOwn: 'createSelf', createForOthers: 'createOther' } as const

export const tasksList: TaskList = {
  ...orders,
  list: 'tasks',
  lock: 'noTasks',
  module: 'tasks',
  tree: 'taskCategories',
  byDeadline: true,
}
export const repairsList: TaskList = {
  ...orders,
  list: 'repair',
  lock: 'noRepair',
  module: 'repair',
  tree: 'repairTypes',
  hasTickets: true,
}
export const guestsList: TaskList = {
  ...orders,
  list: 'guest',
  lock: 'noGuestRequest',
  module: 'guest',
  tree: 'guestTypes',
  hasTickets: true,
}

export const toolList = (tool: TmToolRecord): TaskList => ({
  list: tool.v2_tasks_type,
  lock: 'noGlitch',
  module: tool.accessedType ?? tool.key,
  tool,
  createOwn: 'write',
  createForOthers: 'write',
  ...(tool.categoryTreeKey && { tree: `tmToolType_${tool.categoryTreeKey}` as const }),
})

const byType: Record<string, TaskList> = {
  TASK: tasksList,
  TODO: tasksList,
  WALK: { ...tasksList, module: 'walkthrough', createOwn: 'write', createForOthers: 'write' },
  INSPECTION: { ...tasksList, module: 'inspection', createOwn: 'write', createForOthers: 'write' },
  REPAIR: repairsList,
  GUEST: guestsList,
}

/** The tools of a quorl, or of all. */
export function toolsOf(db: Database, quorlID?: number): TmToolRecord[] {
  const rows = db.all<{ tmTools: string }>(
    "SELECT tmTools FROM quorls WHERE tmTools != '[]' AND ID = coalesce(?, ID)",
    quorlID ?? null,
  )
  return rows.flatMap(({ tmTools }) => JSON.parse(tmTools) as TmToolRecord[])
}

export function listOfType(db: Database, type: string, quorlID: number): TaskList {
  const tool = byType[type] ? undefined : toolsOf(db, quorlID).find(one => one.v2_tasks_type === type)
  const found = byType[type] ?? (tool && toolList(tool))
  if (!found) throw new Refusal(400, 'This quorl has no such entries')
  return found
}

const locks: Record<string, TaskList['lock']> = {
  tasks: 'noTasks',
  template: 'noTasks',
  repair: 'noRepair',
  guest: 'noGuestRequest',
}

/** For what is stored already: the quorl may have given up the tool since. */
export const lockOfList = (list: string): TaskList['lock'] => locks[list] ?? 'noGlitch'

/** The word by which notifications open an entry. */
export function itemTypeOf({ type, dayID }: { type: string; dayID: number }): string {
  const words: Record<string, string> = {
    TASK: 'taskEvent',
    TODO: 'todoEvent',
    REPAIR: 'repairEvent',
    GUEST: 'guestEvent',
  }
  if (type === 'TASK' && !dayID) return 'todoEvent'
  return words[type] ?? (byType[type] ? 'taskEvent' : type)
}

/** The word by which the watch list knows it. */
export function memorizedAs({ type, dayID }: { type: string; dayID: number }): string {
  const words: Record<string, string> = {
    REPAIR: 'repair',
    WALK: 'walk',
    INSPECTION: 'inspection',
    GUEST: 'guestRequest',
    TASK: dayID ? 'task' : 'todo',
    TODO: dayID ? 'task' : 'todo',
  }
  return words[type] ?? type
}
