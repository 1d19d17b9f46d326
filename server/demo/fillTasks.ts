import type { ChecklistSaveRequest } from '../../api/checklists.ts'
import type { TaskEditRequest } from '../../api/tasks.ts'
import { saveChecklist } from '../checklists/checklists.ts'
import { writeResponse } from '../checklists/responses.ts'
import type { Database } from '../core/database.ts'
import { localTime, momentOf } from '../core/localTime.ts'
import { randomHex } from '../core/secrets.ts'
import { hour, unixNow } from '../core/time.ts'
import { addFile, openUploads, uploadSession } from '../entries/files/attachments.ts'
import { doAction } from '../tasks/changing/acting.ts'
import { listOfType } from '../tasks/kinds.ts'
import { findDay, placeOfDay, type DayRow } from '../tasks/reading/rows.ts'
import { readWish } from '../tasks/changing/saving.ts'
import { createTask } from '../tasks/changing/store.ts'
import { tellOfSave } from '../tasks/changing/tell.ts'
import type { Duty } from './duties.ts'
import type { DemoFiles } from './files.ts'
import { smallGroup } from './houses.ts'
import { checklists, tasks, type DemoTask } from './tasks.ts'

const options = {
  repairParkingStates: {
    spareParts: { type: 'spareParts', label: 'Waiting for spare parts', requiresReason: true },
    guestInRoom: { type: 'guestInRoom', label: 'Guest in the room' },
    contractor: { type: 'contractor', label: 'Outside company comes' },
  },
  repairSettings: { numeration: 'continuous' },
  guestSettings: { numeration: 'none' },
}

interface Place {
  house: number
  quorlID: number
  timezone: string
}

/** Everybody's work, as if it had been entered and done over the last weeks. */
export function fillTasks(db: Database, files: DemoFiles) {
  db.run('UPDATE quorls SET options = json_patch(options, ?)', JSON.stringify(options))
  const places = db
    .all<Omit<Place, 'house'>>('SELECT ID AS quorlID, timezone FROM quorls ORDER BY ID LIMIT 3')
    .map((quorl, house) => ({ ...quorl, house }))
  setTypes(db, places[0]!)
  for (const task of tasks) addTask(db, files, places[task.house]!, task)
}

const personID = (db: Database, login: string) =>
  db.get<{ ID: number }>('SELECT ID FROM users WHERE login = ?', login)?.ID

function groupID(db: Database, { house, quorlID }: Place, duty: string): number {
  const { name } = smallGroup[house]!.departments.find(department => department.duty === (duty as Duty))!
  return db.get<{ ID: number }>('SELECT ID FROM groups WHERE quorlID = ? AND name = ?', quorlID, name)!.ID
}

const nodeID = (db: Database, { quorlID }: Place, tree: string | undefined, name: string | undefined) =>
  db.get<{ ID: number }>(
    'SELECT ID FROM treeNodes WHERE quorlID = ? AND tree = ? AND name = ?',
    quorlID,
    tree ?? '',
    name ?? '',
  )?.ID

/** Repairs of the lift are handed out by the technicians; air conditioners have numbers. */
function setTypes(db: Database, place: Place) {
  const setFields = (type: string, fields: object) =>
    db.run(
      'UPDATE treeNodes SET fields = json_patch(fields, ?) WHERE ID = ?',
      JSON.stringify(fields),
      nodeID(db, place, 'repairTypes', type)!,
    )
  setFields('Lift', { dispatcher: { user: [], group: [groupID(db, place, 'technics')] } })
  db.run('UPDATE quorls SET options = json_patch(options, \'{"hasRepairDispatcher": 1}\') WHERE ID = ?', place.quorlID)

  const fields: [name: string, type: string, isRequired: string, meta: object][] = [
    ['Device number', 'string', 'Y', {}],
    ['Refrigerant added (g)', 'number', 'N', { min: 0, max: 2000, steps: 10 }],
    ['Filter', 'select', 'N', { options: ['clean', 'washed', 'changed'].map(value => ({ value, label: value })) }],
    ['Last service', 'date', 'N', {}],
    ['Under guarantee', 'bool', 'N', {}],
  ]
  const { lastInsertRowid: dataTypeID } = db.run(
    "INSERT INTO dataTypes (quorlID, module, name) VALUES (?, 'repair', 'Air conditioner')",
    place.quorlID,
  )
  fields.forEach(([name, fieldType, isRequired, meta], pos) => {
    const { lastInsertRowid } = db.run(
      "INSERT INTO customFields (quorlID, module, name, fieldType, isRequired, meta) VALUES (?, 'repair', ?, ?, ?, ?)",
      place.quorlID,
      name,
      fieldType,
      isRequired,
      JSON.stringify(meta),
    )
    db.run(
      'INSERT INTO dataTypeFields (dataTypeID, pos, customFieldID) VALUES (?, ?, ?)',
      dataTypeID,
      pos,
      lastInsertRowid,
    )
  })
  setFields('Air conditioning', { dataTypeID: Number(dataTypeID), dataTypeName: 'Air conditioner' })
}

/** What was done a while ago has its marks from then. */
function backdate(db: Database, hoursAgo: number, work: () => DayRow): DayRow {
  const time = Math.round(unixNow() - hoursAgo * hour)
  const start = unixNow()
  const tables = { notifications: 'timestamp', activities: 'timestamp', taskHistory: 'createTime' }
  const lasts = Object.keys(tables).map(
    table => db.get<{ last: number }>(`SELECT coalesce(max(ID), 0) AS last FROM ${table}`)!.last,
  )
  const { taskID, dayID, eventID } = work()
  Object.entries(tables).forEach(([table, column], at) =>
    db.run(`UPDATE ${table} SET ${column} = ? WHERE ID > ?`, time, lasts[at]!),
  )
  // What is older than a day has been read since.
  if (hoursAgo > 24) db.run('UPDATE notifications SET isOpen = 0 WHERE ID > ?', lasts[0]!)
  db.run('UPDATE taskRecipients SET since = ? WHERE eventID = ? AND since >= ?', time, eventID, start)
  db.run('UPDATE taskDays SET stateTime = ? WHERE eventID = ? AND stateTime >= ?', time, eventID, start)
  return findDay(db, taskID, dayID)!
}

function addTask(db: Database, files: DemoFiles, place: Place, task: DemoTask) {
  const { quorlID, timezone } = place
  const author = { userID: personID(db, task.by)! }
  const list = listOfType(db, task.type ?? 'TASK', quorlID)
  const wish = readWish(db, requestOf(db, place, task, list.tree), list, timezone)
  let day = backdate(db, task.hoursAgo, () => {
    const made = createTask(
      db,
      quorlID,
      list,
      wish,
      { ...author, ticket: addFiles(db, files, author.userID, task) },
      noFields,
    )
    const createTime = Math.round(unixNow() - task.hoursAgo * hour)
    db.run('UPDATE taskVersions SET createTime = ? WHERE ID = ?', createTime, made.versionID)
    db.run('UPDATE taskDays SET createTime = ? WHERE taskID = ?', createTime, made.taskID)
    tellOfSave(db, made, author.userID, null)
    return made
  })
  if (task.parked) {
    db.run('UPDATE taskDays SET secondaryState = ?, parkingReason = ? WHERE eventID = ?', ...task.parked, day.eventID)
  }
  answer(db, day, task)
  for (const { by, action, hoursAgo, result, fields = {} } of task.steps ?? []) {
    day = backdate(db, hoursAgo, () => {
      const additionalFields = Object.entries(fields).map(([name, value]) => ({ name, value }))
      doAction(db, day, personID(db, by)!, { action, taskID: day.taskID, result, additionalFields })
      return day
    })
  }
  if (task.repeat) finishPast(db, day)
}

const noFields = { dataTypeID: null, customFieldPoolID: null }

function requestOf(db: Database, place: Place, task: DemoTask, tree?: string): TaskEditRequest {
  const { due, repeat, asks = [] } = task
  const today = localTime(unixNow(), place.timezone).day
  const deadline = due && momentOf({ day: today + due[0], seconds: due[1] * hour }, place.timezone)
  const people = task.to.map(one => ({ user: personID(db, one), group: one }))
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
      additionalFields: Object.entries(task.fields ?? {}).map(([name, value]) => ({ name, value })),
    },
    recipients: {
      user: people.flatMap(({ user }) => user ?? []),
      group: people.flatMap(({ user, group }) => (user ? [] : groupID(db, place, group))),
    },
    observers: { user: (task.observers ?? []).map(login => personID(db, login)!) },
  }
}

/** Files and checklists come as a form brings them. */
function addFiles(
  db: Database,
  files: DemoFiles,
  userID: number,
  { files: titles = [], checklist, finishType }: DemoTask,
) {
  if (!titles.length && !checklist) return undefined
  const ticket = openUploads(db, userID, null)
  const common = {
    poolID: null,
    ticket: uploadSession(db, ticket, userID).ticket,
    link: null,
    createrID: userID,
    createTime: unixNow(),
  }
  for (const title of titles) {
    const { meta, ...file } = files[title]!
    addFile(db, { ...common, ...file, title, hash: randomHex(), item: null, hidden: 0, meta: JSON.stringify(meta) })
  }
  if (checklist) {
    const modes = { one: 'alone', all: 'each', coop: 'cooperative' } as const
    const wish: ChecklistSaveRequest = { quests: checklists[checklist], mode: modes[finishType ?? 'one'] }
    const item = JSON.stringify({ ID: saveChecklist(db, userID, null, wish).ID })
    const reference = { role: 'checklist', mimeType: '', title: '', file: null, hash: '', content: null, meta: '{}' }
    addFile(db, { ...common, ...reference, item, hidden: 1 })
  }
  return ticket
}

function answer(db: Database, day: DayRow, { answers }: DemoTask) {
  if (!answers) return
  const userID = personID(db, answers.by)!
  const quests = db.all<{ ID: number }>(
    "SELECT ID FROM quests WHERE checklistID = ? AND questType != 'headline' ORDER BY pos",
    day.checklistID,
  )
  answers.states.forEach((given, at) => {
    const [state, comment = null] = typeof given === 'string' ? [given] : given
    writeResponse(db, placeOfDay(day), quests[at]!.ID, {
      userID,
      activeUserID: userID,
      state: state as 'done',
      response: null,
      comment,
      formerResponse: null,
      meta: null,
      createTime: Math.round(unixNow() - answers.hoursAgo * hour),
    })
  })
  backdate(db, answers.hoursAgo, () => {
    doAction(db, day, userID, { action: 'process', taskID: day.taskID })
    return day
  })
}

/** Of a series somebody has done most days that are over. */
function finishPast(db: Database, { taskID }: DayRow) {
  const past = db.all<{ dayID: number; deadline: number }>(
    'SELECT dayID, deadline FROM taskDays WHERE taskID = ? AND deadline < ? ORDER BY deadline',
    taskID,
    unixNow() - 20 * hour,
  )
  past.forEach(({ dayID, deadline }, at) => {
    const day = findDay(db, taskID, dayID)!
    const doer = db.get<{ userID: number }>('SELECT userID FROM taskRecipients WHERE eventID = ?', day.eventID)
    if (at % 4 === 2 || !doer) return
    backdate(db, (unixNow() - deadline) / hour + 0.5, () => {
      doAction(db, day, doer.userID, { action: 'do', taskID, result: '<p>As usual.</p>' })
      return day
    })
  })
}
