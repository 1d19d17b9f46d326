import type { ChecklistSaveRequest } from '../../api/tasks/checklists.ts'
import type { TaskEditRequest } from '../../api/tasks/taskEditing.ts'
import { readChecklist, saveChecklist } from '../checklists/checklists.ts'
import { writeAnswer } from '../checklists/responses.ts'
import type { Database } from '../core/data/database.ts'
import { localTime, toUnixTime } from '../core/time/localTime.ts'
import { secondsPerDay, secondsPerHour, unixNow } from '../core/time/time.ts'
import { defaultRepairTypes } from '../hotel/defaultRepairTypes.ts'
import { findEntry } from '../entries/entryKinds.ts'
import { addStored, addFile } from '../entries/files/attachments.ts'
import { createUploadSession, requireUploadSession } from '../entries/files/uploadSessions.ts'
import { applyStatusAction } from '../tasks/changing/statusActions.ts'
import { listOfType } from '../tasks/taskLists.ts'
import { findOccurrence, taskRef, type OccurrenceRow } from '../tasks/rows.ts'
import { parseTaskInput } from '../tasks/changing/form/formInput.ts'
import { createTask } from '../tasks/changing/store.ts'
import { notifyOfNewTask } from '../tasks/changing/notifications/notify.ts'
import type { DepartmentKey } from '../core/org/departmentRights.ts'
import { checklists } from './entries/checklists.ts'
import { fillComments } from './entries/comments.ts'
import type { DemoTask } from './entries/demoTask.ts'
import { smallGroup } from './hotels.ts'
import { createRandom } from './random.ts'
import type { DemoContext } from './demoContext.ts'
import { tasks } from './entries/tasks.ts'

export interface DemoQuorl {
  /** The index of the hotel, by which the demo data names it. */
  house: number
  quorlID: number
  timezone: string
}

/** Adds tasks as if they had been created and completed over the last weeks. */
export function fillTasks(context: DemoContext) {
  const { db } = context
  db.run('UPDATE quorls SET options = json_patch(options, ?)', JSON.stringify(defaultRepairTypes))
  const hotels = db
    .all<Omit<DemoQuorl, 'house'>>('SELECT ID AS quorlID, timezone FROM quorls ORDER BY ID LIMIT 3')
    .map((quorl, index) => ({ ...quorl, house: index }))
  configureRepairTypes(db, hotels[0]!)
  // Create the oldest first, so that their numbers increase with time.
  const sortedTasks = tasks.toSorted((a, b) => b.hoursAgo - a.hoursAgo)
  for (const task of sortedTasks) addTask(context, hotels[task.house]!, task)
  return hotels
}

export function groupID(db: Database, { house, quorlID }: DemoQuorl, duty: string): number {
  const { name } = smallGroup[house]!.departments.find(department => department.duty === (duty as DepartmentKey))!
  return db.get<{ ID: number }>('SELECT ID FROM groups WHERE quorlID = ? AND name = ?', quorlID, name)!.ID
}

export function nodeID(db: Database, { quorlID }: DemoQuorl, tree: string | undefined, name: string | undefined) {
  if (!tree || !name) return undefined
  const node = db.get<{ ID: number }>(
    'SELECT ID FROM treeNodes WHERE quorlID = ? AND tree = ? AND name = ?',
    quorlID,
    tree,
    name,
  )
  if (!node) throw new Error(`Nothing in ${tree} is called ${name}`)
  return node.ID
}

const choices = (...values: string[]) => ({ options: values.map(value => ({ value, label: value })) })

/** The custom fields of two repair types. */
const customFields: Record<string, [name: string, fieldType: string, isRequired: 'Y' | 'N', meta?: object][]> = {
  'Air conditioning': [
    ['Device number', 'string', 'Y'],
    ['Refrigerant added (g)', 'number', 'N', { min: 0, max: 2000, steps: 10 }],
    ['Filter', 'select', 'N', choices('clean', 'washed', 'changed')],
    ['Last service', 'date', 'N'],
    ['Under guarantee', 'bool', 'N'],
  ],
  Lift: [
    ['Company', 'select', 'Y', choices('Ascendo Lifts', 'Harbour Elevators')],
    ['Service number', 'string', 'N'],
    ['Out of order since', 'datetime', 'N'],
  ],
}

/** Configures some repair types: technicians dispatch the repairs of lifts, and two types have custom fields. */
function configureRepairTypes(db: Database, hotel: DemoQuorl) {
  const setOptions = (type: string, options: object) =>
    db.run(
      'UPDATE treeNodes SET fields = json_patch(fields, ?) WHERE ID = ?',
      JSON.stringify(options),
      nodeID(db, hotel, 'repairTypes', type)!,
    )
  setOptions('Lift', { dispatcher: { user: [], group: [groupID(db, hotel, 'technics')] } })

  const common = { quorlID: hotel.quorlID, module: 'repair' }
  for (const [type, fields] of Object.entries(customFields)) {
    const dataTypeID = db.insert('dataTypes', { ...common, name: type })
    for (const [pos, [name, fieldType, isRequired, meta = {}]] of fields.entries()) {
      const field = { ...common, name, fieldType, isRequired, meta: JSON.stringify(meta) }
      const customFieldID = db.insert('customFields', field)
      db.insert('dataTypeFields', { dataTypeID, pos, customFieldID })
    }
    setOptions(type, { dataTypeID, dataTypeName: type })
  }
}

/** Runs `work`, and sets the time of everything that it records to `time`. */
function backdate(db: Database, time: number, work: () => OccurrenceRow): OccurrenceRow {
  const start = unixNow()
  const lastIDOf = (table: string) =>
    db.get<{ last: number }>(`SELECT coalesce(max(ID), 0) AS last FROM ${table}`)!.last
  const lastNotification = lastIDOf('notifications')
  const lastActivity = lastIDOf('activities')
  const lastHistoryID = lastIDOf('taskHistory')
  const { taskID, dayID, eventID } = work()
  db.run('UPDATE notifications SET timestamp = ? WHERE ID > ?', time, lastNotification)
  db.run('UPDATE activities SET timestamp = ? WHERE ID > ?', time, lastActivity)
  db.run('UPDATE taskHistory SET createTime = ? WHERE ID > ?', time, lastHistoryID)
  // Notifications that are older than a day count as read.
  if (time < start - secondsPerDay) db.run('UPDATE notifications SET isOpen = 0 WHERE ID > ?', lastNotification)
  db.run('UPDATE taskRecipients SET since = ? WHERE eventID = ? AND since >= ?', time, eventID, start)
  db.run('UPDATE taskDays SET stateTime = ? WHERE eventID = ? AND stateTime >= ?', time, eventID, start)
  return findOccurrence(db, taskID, dayID)!
}

/** Creates a task as its author would do it, and then applies what others have done since. */
function addTask(context: DemoContext, hotel: DemoQuorl, task: DemoTask) {
  const { db, personNamed } = context
  const { quorlID, timezone } = hotel
  const authorID = personNamed(task.by).ID
  const createTime = context.timeAgo(task.hoursAgo, timezone)
  const list = listOfType(db, task.type ?? 'TASK', quorlID)
  const input = parseTaskInput(db, requestOf(context, hotel, task, list.tree), list, timezone)
  let current = backdate(db, createTime, () => {
    const ticket = addFiles(context, authorID, task)
    const created = createTask(db, quorlID, list, input, { userID: authorID, ticket }, noFields)
    db.run('UPDATE taskVersions SET createTime = ? WHERE ID = ?', createTime, created.versionID)
    db.run('UPDATE taskDays SET createTime = ? WHERE taskID = ?', createTime, created.taskID)
    notifyOfNewTask(db, created, authorID)
    return created
  })
  if (task.parked) {
    const { eventID } = current
    db.run('UPDATE taskDays SET secondaryState = ?, parkingReason = ? WHERE eventID = ?', ...task.parked, eventID)
  }
  answerChecklist(context, hotel, current, task)
  for (const { by, action, hoursAgo, result, fields = {} } of task.steps ?? []) {
    current = backdate(db, context.timeAgo(hoursAgo, timezone), () => {
      const additionalFields = Object.entries(fields).map(([name, value]) => ({ name, value }))
      applyStatusAction(db, current, personNamed(by).ID, { action, taskID: current.taskID, result, additionalFields })
      return current
    })
  }
  const entry = findEntry(db, taskRef(current))!
  context.addToWatchLists(entry, task.notes, createTime)
  if (task.comments) fillComments(context, { entry, hoursAgo: task.hoursAgo, timezone }, task.comments)
  if (task.repeat) completePastOccurrences(db, current, task)
}

export const noFields = { dataTypeID: null, customFieldPoolID: null }

/** Returns the request that a form would send to create this task. `tree` contains its categories. */
export function requestOf(context: DemoContext, hotel: DemoQuorl, task: DemoTask, tree?: string): TaskEditRequest {
  const { db, personNamed, isPerson } = context
  const { due, repeat, asks = [] } = task
  const deadline = due && deadlineOf(due, hotel.timezone)
  return {
    editOptions: { taskID: 0, type: task.type ?? 'TASK' },
    stateOptions: {
      finishType: task.finishType ?? 'one',
      needsAcception: asks.includes('acception'),
      needsEvaluation: asks.includes('evaluation'),
      needsResult: asks.includes('result'),
      privateResult: asks.includes('private'),
    },
    timeOptions: {
      start: deadline ? `@${deadline}` : undefined,
      ...(repeat && { rate: 1, ...repeat, repeatType: repeat.type }),
    },
    notificationOptions: { role: { RECIPIENTS: '60' } },
    basicData: {
      head: task.title,
      text: task.text ?? '',
      quorlID: hotel.quorlID,
      priority: task.priority,
      isPublic: 1,
      categoryID: nodeID(db, hotel, tree, task.category),
      locationID: nodeID(db, hotel, 'locations', task.place),
      deadlineType: deadline ? 'deadline' : 'noDeadline',
      // Series with private results stay out of the analytics.
      includeInAnalytics: !!repeat && !asks.includes('private'),
      additionalFields: Object.entries(task.fields ?? {}).map(([name, value]) => ({ name, value })),
    },
    recipients: {
      user: task.to.filter(isPerson).map(name => personNamed(name).ID),
      group: task.to.filter(word => !isPerson(word)).map(duty => groupID(db, hotel, duty)),
    },
    observers: { user: (task.observers ?? []).map(name => personNamed(name).ID) },
  }
}

function deadlineOf([days, hour]: NonNullable<DemoTask['due']>, timezone: string): number {
  const today = localTime(unixNow(), timezone).day
  return toUnixTime({ day: today + days, seconds: hour * secondsPerHour }, timezone)
}

/**
 * Uploads the files and the checklist of a demo task as a form does. Returns the upload ticket with which the task is
 * saved.
 */
export function addFiles(
  { db, files }: DemoContext,
  userID: number,
  { files: titles = [], checklist, finishType }: DemoTask,
) {
  if (!titles.length && !checklist) return undefined
  const ticket = createUploadSession(db, userID, null)
  const common = { ticket: requireUploadSession(db, ticket, userID).ticket, createrID: userID }
  for (const title of titles) addStored(db, files[title]!, { ...common, title })
  if (checklist) {
    const modes = { one: 'alone', all: 'each', coop: 'cooperative' } as const
    const checklistInput: ChecklistSaveRequest = { quests: checklists[checklist], mode: modes[finishType ?? 'one'] }
    const item = JSON.stringify({ ID: saveChecklist(db, userID, null, checklistInput).ID })
    addFile(db, { ...common, role: 'checklist', item, hidden: 1 })
  }
  return ticket
}

function answerChecklist(
  { db, personNamed, timeAgo }: DemoContext,
  { timezone }: DemoQuorl,
  occurrence: OccurrenceRow,
  { answers }: DemoTask,
) {
  if (!answers) return
  const userID = personNamed(answers.by).ID
  const createTime = timeAgo(answers.hoursAgo, timezone)
  const quests = db.all<{ ID: number }>(
    "SELECT ID FROM quests WHERE checklistID = ? AND questType != 'headline' ORDER BY pos",
    occurrence.checklistID,
  )
  for (const [index, answer] of answers.states.entries()) {
    const [state, comment = null] = typeof answer === 'string' ? [answer] : answer
    writeAnswer(db, taskRef(occurrence), quests[index]!.ID, {
      userID,
      activeUserID: userID,
      state: state as 'done',
      response: null,
      comment,
      formerResponse: null,
      meta: null,
      createTime,
    })
  }
  backdate(db, createTime, () => {
    applyStatusAction(db, occurrence, userID, { action: 'process', taskID: occurrence.taskID })
    return occurrence
  })
}

/** Answers a checklist: with random numbers between their limits, and now and then with a problem. */
function answerAtRandom(db: Database, occurrence: OccurrenceRow, userID: number, createTime: number) {
  const quests = occurrence.checklistID ? readChecklist(db, occurrence.checklistID)!.quests : []
  const random = createRandom(occurrence.eventID * 7919)
  for (const quest of quests) {
    if (quest.questType === 'headline') continue
    const staysOpen = random.once(12)
    if (staysOpen) continue
    const min = Number(quest.meta.numberMin?.replace(',', '.'))
    const max = Number(quest.meta.numberMax?.replace(',', '.'))
    const reading = min + ((max - min) * (30 + random.below(40))) / 100
    writeAnswer(db, taskRef(occurrence), quest.ID, {
      userID,
      activeUserID: userID,
      state: quest.questType === 'status' && random.once(8) ? 'problem' : 'done',
      response: quest.response === 'number' ? reading.toFixed(1) : null,
      comment: null,
      formerResponse: null,
      meta: null,
      createTime,
    })
  }
}

/** Completes the past occurrences of a series. */
function completePastOccurrences(db: Database, { taskID }: OccurrenceRow, { results = [], isForgotten }: DemoTask) {
  const pastOccurrences = db.all<{ dayID: number; deadline: number }>(
    'SELECT dayID, deadline FROM taskDays WHERE taskID = ? AND deadline < ? ORDER BY deadline',
    taskID,
    unixNow() - 20 * secondsPerHour,
  )
  for (const [index, { dayID, deadline }] of pastOccurrences.entries()) {
    const occurrence = findOccurrence(db, taskID, dayID)!
    const recipients = db.all<{ ID: number }>(
      'SELECT ID FROM taskRecipients JOIN users ON ID = userID WHERE eventID = ? AND NOT isNew ORDER BY ID',
      occurrence.eventID,
    )
    const wasForgotten = isForgotten && index % 4 === 2
    if (wasForgotten || !recipients.length) continue
    // Recipients and results take turns.
    const userID = recipients[index % recipients.length]!.ID
    const result = results.length ? `<p>${results[index % results.length]}</p>` : undefined
    const time = deadline - secondsPerHour / 2
    answerAtRandom(db, occurrence, userID, time)
    backdate(db, time, () => {
      applyStatusAction(db, occurrence, userID, { action: 'do', taskID, result })
      return occurrence
    })
  }
}
