import type { Quest } from '../../../api/tasks/checklists.ts'
import { dateOf, dayOf, formatDay, type Day } from '../../../api/time/days.ts'
import { daysIn, type Series } from '../../../api/time/repeats.ts'
import type { BasicSettings } from '../../../api/operations/works/settings.ts'
import { saveChecklist } from '../../checklists/checklists.ts'
import type { Database } from '../../core/data/database.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { secondsPerHour, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { pathTo } from '../../core/org/trees.ts'
import { searchColumns } from '../../operations/assets/rows.ts'
import { applyStep } from '../../operations/steps/applyStep.ts'
import { assignWork } from '../../operations/works/assignWork.ts'
import { todayIn } from '../../operations/works/days.ts'
import { planDay } from '../../operations/planning/planDay.ts'
import { findWork, worksOfDay } from '../../operations/works/rows.ts'
import { addTag, bindTag } from '../../operations/tags/store.ts'
import { createRandom } from '../random.ts'
import { tickOff } from './completeChecklists.ts'
import { machines, maintenancePlans, type Machine, type MaintenancePlan } from './machines.ts'

interface House {
  quorlID: number
  timezone: string
  today: Day
  authorID: number
  staff: number[]
}

/** Fills the demo hotel with maintenance data: machines, staff, plans, and the work done so far. */
export function fillMachines(db: Database) {
  const found = db.get<{ quorlID: number; timezone: string }>(
    `SELECT ID AS quorlID, timezone FROM quorls WHERE products LIKE '%"ppm"%' ORDER BY ID`,
  )
  if (!found) return
  const { quorlID } = found
  const staff = db
    .all<{ ID: number }>(
      `SELECT users.ID FROM users JOIN groupMembers ON userID = users.ID JOIN groups ON groups.ID = groupID
       WHERE groups.quorlID = ?1 AND homequorlID = ?1 AND groups.name = 'Technical service' ORDER BY users.ID`,
      quorlID,
    )
    .map(({ ID }) => ID)
  const authorID = db.get<{ ID: number }>("SELECT ID FROM users WHERE login = 'technician'")!.ID
  const house: House = { ...found, today: todayIn(db, quorlID), authorID, staff }

  const group = db.get<{ ID: number }>(
    "SELECT ID FROM groups WHERE quorlID = ? AND name = 'Technical service'",
    quorlID,
  )!
  const settings: BasicSettings = { allowEditMeasurements: [`g_${group.ID}`], defaultTaskRecipients: [`g_${group.ID}`] }
  db.insert('workModules', { quorlID, flavour: 'ppm', settings: JSON.stringify({ basicSettings: settings }) })
  const assets = addMachines(db, house)
  addPlans(db, house, assets)
  planDay(db, quorlID, 'ppm', house.today, { now: toUnixTime({ day: house.today, seconds: 0 }, found.timezone) })
  workToday(db, house)
}

interface Asset extends Machine {
  ID: number
  /** Names of the machine's type and of all types above. */
  types: string[]
}

/** Returns the types of machines by their names, each with the names of the types above it. */
function readMachineTypes(db: Database, quorlID: number) {
  const rows = db.all<{ ID: number; name: string }>(
    "SELECT ID, name FROM treeNodes WHERE tree = 'assetTypes' AND quorlID = ? AND parentID IS NOT NULL",
    quorlID,
  )
  return new Map(rows.map(({ ID, name }) => [name, { ID, path: pathTo(db, ID).map(type => type.name) }]))
}

function addMachines(db: Database, house: House): Asset[] {
  const { quorlID } = house
  const types = readMachineTypes(db, quorlID)
  const heatingFields = addFields(db, quorlID, 'Heating', [
    ['Serial number', 'string', 'Y'],
    ['Power in kW', 'number', 'N'],
  ])
  const liftFields = addFields(db, quorlID, 'Lifts', [
    ['People', 'number', 'Y'],
    ['Next official check', 'date', 'Y'],
  ])
  db.update('treeNodes', types.get('Heating and water')!.ID, { fields: JSON.stringify(heatingFields) })
  db.update('treeNodes', types.get('Lifts')!.ID, { fields: JSON.stringify(liftFields) })

  // If several places have the same name, the one with the lowest ID counts.
  const placeRows = db.all<{ ID: number; name: string }>(
    "SELECT ID, name FROM treeNodes WHERE quorlID = ? AND tree = 'locations' ORDER BY ID DESC",
    quorlID,
  )
  const placeIDs = new Map(placeRows.map(({ ID, name }) => [name, ID]))
  return machines.map(machine => {
    const type = types.get(machine.type)!
    const ID = addMachine(db, house, machine, type.ID, placeIDs.get(machine.place) ?? null)
    return { ...machine, ID, types: type.path }
  })
}

/** Adds a machine with its tag and the readings of its meter. Returns its ID. */
function addMachine(
  db: Database,
  house: House,
  machine: Machine,
  assetTypeID: number,
  locationID: number | null,
): number {
  const { quorlID, authorID, timezone, today } = house
  const { name, at, supplier = '', description = '', cost, years, lasts, status = 'inUse', counter } = machine
  const createTime = unixNow() - 400 * 24 * secondsPerHour
  const purchaseDate = today - Math.round(years * 365.25) - 40
  const texts = { name, description, supplier }
  const ID = db.insert('assets', {
    quorlID,
    ...texts,
    ...searchColumns({ ...texts, locExtra: at ?? '' }),
    purchaseCost: cost ?? null,
    purchaseDate,
    firstUseDate: purchaseDate + 20,
    warrantyEnd: purchaseDate + 730,
    endOfLife: lasts ? purchaseDate + Math.round(lasts * 365.25) : null,
    locationID,
    meta: JSON.stringify(at ? { locExtra: at } : {}),
    status: JSON.stringify([status]),
    assetTypeID,
    customFieldPoolID: addValues(db, house, machine.fields),
    ...(counter && { counterType: counter.type, counterUnit: counter.unit, counterValue: 0 }),
    createrID: authorID,
    createTime,
    lastChange: createTime,
  })
  if (machine.isTagged) bindTag(db, addTag(db, quorlID).ID, 'asset', ID)
  if (counter) addReadings(db, { ID, counter, authorID, timezone, today })
  return ID
}

/** Adds a data type with custom fields. Returns the fields with which an asset type refers to it. */
function addFields(
  db: Database,
  quorlID: number,
  name: string,
  fields: [name: string, type: string, needed: string][],
) {
  const dataTypeID = db.insert('dataTypes', { quorlID, module: 'asset', name })
  fields.forEach(([name, fieldType, isRequired], pos) => {
    const customFieldID = db.insert('customFields', { quorlID, module: 'asset', name, fieldType, isRequired })
    db.insert('dataTypeFields', { dataTypeID, pos, customFieldID })
  })
  return { dataTypeID, dataTypeName: name }
}

function addValues(db: Database, { quorlID, today }: House, fields?: Machine['fields']): number | null {
  if (!fields) return null
  const poolID = db.insert('customFieldPools', { quorlID })
  for (const [name, value] of Object.entries(fields)) {
    const { ID, fieldType } = db.get<{ ID: number; fieldType: string }>(
      "SELECT ID, fieldType FROM customFields WHERE quorlID = ? AND module = 'asset' AND name = ?",
      quorlID,
      name,
    )!
    db.insert('customFieldValues', {
      poolID,
      customFieldID: ID,
      value: JSON.stringify({ [`${fieldType}Value`]: fieldType === 'date' ? formatDay(today + Number(value)) : value }),
    })
  }
  return poolID
}

type Meter = Pick<House, 'authorID' | 'timezone' | 'today'> & { ID: number; counter: NonNullable<Machine['counter']> }

/** Adds a meter reading for every week of the last year and a half, at about the same time in the morning. */
function addReadings(db: Database, { ID, counter, authorID, timezone, today }: Meter) {
  const random = createRandom(ID)
  let { value } = counter
  for (let week = 1; week < 78; week++) {
    const day = today - 7 * week
    const seconds = 7 * secondsPerHour + random.below(30) * secondsPerMinute
    db.insert('assetMeasurements', {
      assetID: ID,
      value,
      measurementTime: toUnixTime({ day, seconds }, timezone),
      createrID: authorID,
    })
    // Go back to the previous week. Heating needs most in the middle of January.
    const { month, dayOfMonth } = dateOf(day)
    const season = counter.isWarming ? 0.75 + 0.6 * Math.cos(((month + dayOfMonth / 30 - 1.5) / 6) * Math.PI) : 1
    value -= Math.round(counter.weekly * season * (0.92 + random.below(16) / 100))
  }
}

/** Returns a repeat rule that began about a year and a half ago, and whose next date is in `due` days. */
function seriesOf({ every, due }: MaintenancePlan, today: Day): Series {
  const nextDay = today + due
  const rule = { ...every, dayOfWeek: [], lastDay: null }
  if (every.type === 'daily') return { ...rule, firstDay: nextDay - 30 * every.rate }
  if (every.type === 'weekly') return { ...rule, firstDay: nextDay - 7 * every.rate * 26 }
  const { year, month, dayOfMonth } = dateOf(nextDay)
  const monthsAgo = every.type === 'annual' ? 24 : every.rate * Math.ceil(18 / every.rate)
  const startOfMonth = dayOf({ year, month: month - monthsAgo, dayOfMonth: 1 })
  const endOfMonth = dayOf({ year, month: month - monthsAgo + 1, dayOfMonth: 1 }) - 1
  const firstDay = Math.min(startOfMonth + dayOfMonth - 1, endOfMonth)
  return { ...rule, firstDay, dayInMonth: dayOfMonth }
}

function addPlans(db: Database, house: House, assets: Asset[]) {
  const { quorlID, staff } = house
  const routineID = db.insert('routines', {
    quorlID,
    flavour: 'ppm',
    type: 'maintenance',
    name: 'Maintenance',
    stepGroup: 'ppm',
  })
  for (const userID of staff) db.insert('routineStaff', { routineID, userID, capacity: 100 })
  const unitIDs = new Map<number, number>()
  /** Returns the work unit of a machine. A machine can be part of several plans. */
  function unitOf({ ID: objID, name }: Asset): number {
    const unitID = unitIDs.get(objID) ?? db.insert('workUnits', { quorlID, type: 'asset', objID, name })
    unitIDs.set(objID, unitID)
    return unitID
  }

  for (const plan of maintenancePlans) {
    const { of: machineNames, reads: meterNames = [] } = plan
    // A plan names machines or their types.
    const plannedAssets = assets.filter(asset => [asset.name, ...asset.types].some(word => machineNames.includes(word)))
    const meters = meterNames.map(meterName => assets.find(({ name }) => name === meterName)!)
    addPlan(db, house, plan, { routineID, unitIDs: plannedAssets.map(unitOf), meters })
  }
}

interface PlanScope {
  routineID: number
  /** The work units that the plan maintains. */
  unitIDs: number[]
  /** The machines whose meters are read. */
  meters: Asset[]
}

/** Adds a maintenance plan, and the work that was done by it until yesterday. */
function addPlan(db: Database, house: House, plan: MaintenancePlan, { routineID, unitIDs, meters }: PlanScope) {
  const { quorlID, authorID, today } = house
  const { name, credits, list } = plan
  const series = seriesOf(plan, today)
  const roomTypeID = db.insert('roomTypes', {
    quorlID,
    flavour: 'ppm',
    name,
    taskFor: 'assets',
    timing: JSON.stringify(series),
  })
  const settingGroupID = db.insert('settingGroups', { roomTypeID, routineID })
  const quests = [...list, ...meters.map(measuringPoint)]
  const checklistID = saveChecklist(db, authorID, null, { quests, mode: 'alone' }).ID
  const settingID = db.insert('workSettings', {
    settingGroupID,
    settingCondition: 'commonArea',
    credits,
    checklistID,
    priority: 5,
  })
  for (const unitID of unitIDs) db.insert('roomTypeUnits', { roomTypeID, unitID })
  for (const day of daysIn(series, series.firstDay, today - 1)) {
    const work = { day, routineID, roomTypeID, credits, entry: { condition: 'commonArea', settingID, checklistID } }
    for (const [index, unitID] of unitIDs.entries()) addDoneWork(db, house, { ...work, unitID, index })
  }
}

const measuringPoint = ({ ID, name, counter }: Asset): Quest => ({
  quest: '',
  questType: 'measurement',
  response: 'number',
  meta: { assetID: ID },
  asset: {
    ID,
    name,
    counterType: counter!.type,
    measurementType: 'meterReading',
    unit: counter!.unit,
    counterFactor: 1,
  },
})

interface DoneWork {
  day: Day
  routineID: number
  roomTypeID: number
  unitID: number
  credits: number
  entry: object
  /** The index of the machine in its plan. */
  index: number
}

/** Adds a work that was completed on a past day. */
function addDoneWork(db: Database, { quorlID, staff, timezone }: House, { index, entry, ...work }: DoneWork) {
  const userID = staff[(work.day + work.roomTypeID) % staff.length]!
  const startSeconds = 9 * secondsPerHour + index * 15 * secondsPerMinute
  const start = toUnixTime({ day: work.day, seconds: startSeconds }, timezone)
  const since = start + 12 * secondsPerMinute
  const ID = db.insert('works', {
    ...work,
    quorlID,
    flavour: 'ppm',
    status: 'done',
    since,
    conditions: 'commonArea',
    priority: 5,
  })
  assignWork(db, ID, userID, { isHandedOver: false, time: toUnixTime({ day: work.day, seconds: 0 }, timezone) })
  db.insert('workEntries', { workID: ID, ...entry })
  db.insert('workChanges', { workID: ID, newStatus: 'in_progress', userID, createTime: start })
  tickOff(db, ID, userID, since)
  db.insert('workChanges', { workID: ID, newStatus: 'done', userID, createTime: since })
}

/** Starts and completes some of today's maintenance works in the demo, and unassigns one. */
function workToday(db: Database, { quorlID, today }: House) {
  const works = worksOfDay(db, quorlID, 'ppm', today)
  const now = unixNow()
  for (const [userID, userWorks] of Map.groupBy(works, ({ userID }) => userID)) {
    // Users with few works haven't begun yet.
    if (!userID || userWorks.length < 3) continue
    const [first, second] = userWorks
    applyStep(db, first!, 'in_progress', userID, { time: now - 70 * secondsPerMinute })
    tickOff(db, first!.ID, userID, now - 50 * secondsPerMinute)
    applyStep(db, findWork(db, first!.ID)!, 'done', userID, { time: now - 50 * secondsPerMinute })
    if (userWorks.length > 3) {
      applyStep(db, second!, 'in_progress', userID, { time: now - 20 * secondsPerMinute })
    }
  }
  const lastWork = works.findLast(({ userID }) => userID)
  if (lastWork) assignWork(db, lastWork.ID, null)
}
