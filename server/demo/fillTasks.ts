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
  house: number
  quorlID: number
  timezone: string
}

/** Adds tasks as if they had been created and completed over the last weeks. */
export function fillTasks(context: DemoContext) {
  const { db } = context
  db.run('UPDATE quorls SET options = json_patch(options, ?)', JSON.stringify(defaultRepairTypes))
  const places = db
    .all<Omit<DemoQuorl, 'house'>>('SELECT ID AS quorlID, timezone FROM quorls ORDER BY ID LIMIT 3')
    .map((quorl, house) => ({ ...quorl, house }))
  setTypes(db, places[0]!)
  // Create the oldest first, so that their numbers increase with time.
  const inOrder = tasks.toSorted((a, b) => b.hoursAgo - a.hoursAgo)
  for (const task of inOrder) addTask(context, places[task.house]!, task)
  return places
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

/** Configures some repair types: technicians dispatch the repairs of lifts, and two types have custom fields. */
function setTypes(db: Database, place: DemoQuorl) {
  const setFields = (type: string, fields: object) =>
    db.run(
      'UPDATE treeNodes SET fields = json_patch(fields, ?) WHERE ID = ?',
      JSON.stringify(fields),
      nodeID(db, place, 'repairTypes', type)!,
    )
  setFields('Lift', { dispatcher: { user: [], group: [groupID(db, place, 'technics')] } })

  const choices = (...values: string[]) => ({ options: values.map(value => ({ value, label: value })) })
  const fieldsOfTypes: Record<string, [name: string, fieldType: string, isRequired: string, meta?: object][]> = {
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
  for (const [name, fields] of Object.entries(fieldsOfTypes)) {
    const ofQuorl = { quorlID: place.quorlID, module: 'repair' }
    const dataTypeID = db.insert('dataTypes', { ...ofQuorl, name })
    fields.forEach(([name, fieldType, isRequired, meta = {}], pos) => {
      const field = { ...ofQuorl, name, fieldType, isRequired, meta: JSON.stringify(meta) }
      db.insert('dataTypeFields', { dataTypeID, pos, customFieldID: db.insert('customFields', field) })
    })
    setFields(name, { dataTypeID, dataTypeName: name })
  }
}

/** Runs `work`, and sets the time of everything that it records to `time`. */
function backdate(db: Database, time: number, work: () => OccurrenceRow): OccurrenceRow {
  const start = unixNow()
  const tables = { notifications: 'timestamp', activities: 'timestamp', taskHistory: 'createTime' }
  const lastIDs = Object.keys(tables).map(
    table => db.get<{ last: number }>(`SELECT coalesce(max(ID), 0) AS last FROM ${table}`)!.last,
  )
  const { taskID, dayID, eventID } = work()
  Object.entries(tables).forEach(([table, column], at) =>
    db.run(`UPDATE ${table} SET ${column} = ? WHERE ID > ?`, time, lastIDs[at]!),
  )
  // Notifications that are older than a day count as read.
  if (time < start - secondsPerDay) db.run('UPDATE notifications SET isOpen = 0 WHERE ID > ?', lastIDs[0]!)
  db.run('UPDATE taskRecipients SET since = ? WHERE eventID = ? AND since >= ?', time, eventID, start)
  db.run('UPDATE taskDays SET stateTime = ? WHERE eventID = ? AND stateTime >= ?', time, eventID, start)
  return findOccurrence(db, taskID, dayID)!
}

function addTask(context: DemoContext, place: DemoQuorl, task: DemoTask) {
  const { db, personNamed } = context
  const { quorlID, timezone } = place
  const author = { userID: personNamed(task.by).ID }
  const createTime = context.timeAgo(task.hoursAgo, timezone)
  const list = listOfType(db, task.type ?? 'TASK', quorlID)
  const input = parseTaskInput(db, requestOf(context, place, task, list.tree), list, timezone)
  let current = backdate(db, createTime, () => {
    const ticket = addFiles(context, author.userID, task)
    const created = createTask(db, quorlID, list, input, { ...author, ticket }, noFields)
    db.run('UPDATE taskVersions SET createTime = ? WHERE ID = ?', createTime, created.versionID)
    db.run('UPDATE taskDays SET createTime = ? WHERE taskID = ?', createTime, created.taskID)
    notifyOfNewTask(db, created, author.userID)
    return created
  })
  if (task.parked) {
    const { eventID } = current
    db.run('UPDATE taskDays SET secondaryState = ?, parkingReason = ? WHERE eventID = ?', ...task.parked, eventID)
  }
  answerChecklist(context, place, current, task)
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

export function requestOf(context: DemoContext, place: DemoQuorl, task: DemoTask, tree?: string): TaskEditRequest {
  const { db, personNamed, isPerson } = context
  const { due, repeat, asks = [] } = task
  const today = localTime(unixNow(), place.timezone).day
  const deadline = due && toUnixTime({ day: today + due[0], seconds: due[1] * secondsPerHour }, place.timezone)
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
      ...(deadline && { start: `@${deadline}` }),
      ...(repeat && { rate: 1, ...repeat, repeatType: repeat.type }),
    },
    notificationOptions: { role: { RECIPIENTS: '60' } },
    basicData: {
      head: task.title,
      text: task.text ?? '',
      quorlID: place.quorlID,
      priority: task.priority,
      isPublic: 1,
      categoryID: nodeID(db, place, tree, task.category),
      locationID: nodeID(db, place, 'locations', task.place),
      deadlineType: deadline ? 'deadline' : 'noDeadline',
      // Series with private results stay out of the analytics.
      includeInAnalytics: !!repeat && !asks.includes('private'),
      additionalFields: Object.entries(task.fields ?? {}).map(([name, value]) => ({ name, value })),
    },
    recipients: {
      user: task.to.filter(isPerson).map(name => personNamed(name).ID),
      group: task.to.filter(word => !isPerson(word)).map(duty => groupID(db, place, duty)),
    },
    observers: { user: (task.observers ?? []).map(name => personNamed(name).ID) },
  }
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
  answers.states.forEach((given, at) => {
    const [state, comment = null] = typeof given === 'string' ? [given] : given
    writeAnswer(db, taskRef(occurrence), quests[at]!.ID, {
      userID,
      activeUserID: userID,
      state: state as 'done',
      response: null,
      comment,
      formerResponse: null,
      meta: null,
      createTime,
    })
  })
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
    // Some items stay open.
    if (quest.questType === 'headline' || random.once(12)) continue
    const [min, max] = [quest.meta.numberMin, quest.meta.numberMax].map(bound => Number(bound?.replace(',', '.')))
    const number = (min! + ((max! - min!) * (30 + random.below(40))) / 100).toFixed(1)
    writeAnswer(db, taskRef(occurrence), quest.ID, {
      userID,
      activeUserID: userID,
      state: quest.questType === 'status' && random.once(8) ? 'problem' : 'done',
      response: quest.response === 'number' ? number : null,
      comment: null,
      formerResponse: null,
      meta: null,
      createTime,
    })
  }
}

/** Completes the past occurrences of a series. */
function completePastOccurrences(db: Database, { taskID }: OccurrenceRow, { results = [], isForgotten }: DemoTask) {
  const past = db.all<{ dayID: number; deadline: number }>(
    'SELECT dayID, deadline FROM taskDays WHERE taskID = ? AND deadline < ? ORDER BY deadline',
    taskID,
    unixNow() - 20 * secondsPerHour,
  )
  past.forEach(({ dayID, deadline }, at) => {
    const current = findOccurrence(db, taskID, dayID)!
    const doers = db.all<{ ID: number }>(
      'SELECT ID FROM taskRecipients JOIN users ON ID = userID WHERE eventID = ? AND NOT isNew ORDER BY ID',
      current.eventID,
    )
    if ((isForgotten && at % 4 === 2) || !doers.length) return
    const result = results.length ? `<p>${results[at % results.length]}</p>` : undefined
    const doer = doers[at % doers.length]!.ID
    answerAtRandom(db, current, doer, deadline - secondsPerHour / 2)
    backdate(db, deadline - secondsPerHour / 2, () => {
      applyStatusAction(db, current, doer, { action: 'do', taskID, result })
      return current
    })
  })
}
