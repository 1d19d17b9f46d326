import type { Quest } from '../../../api/tasks/checklists.ts'
import { saveChecklist } from '../../checklists/checklists.ts'
import type { Database } from '../../core/data/database.ts'
import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import { grantAccess } from '../../core/org/memberRights.ts'
import { toUnixTime, type Day } from '../../core/time/localTime.ts'
import { defaultOperationsSettings } from '../../operations/operationsSettings.ts'
import { todayIn } from '../../operations/works/days.ts'
import { planDay } from '../../operations/planning/planDay.ts'
import { addTag, bindTag } from '../../operations/tags/store.ts'
import { supervisorRights } from '../../core/org/departmentRights.ts'
import { defaultRoomCredits as credits } from '../../hotel/roomTypes.ts'
import { createRandom } from '../random.ts'
import { workMorning } from './morning.ts'
import { bookStays } from './reservations.ts'
import { english, german, questsOf, type DemoLabel, type RoomWords } from './roomTexts.ts'

/** Common areas have no guests, and get dirty every day. */
const areaState = { roomType: 'commonArea', housekeepingStatus: 'dirty', frontOfficeStatus: 'vacant' }

interface House {
  quorlID: number
  words: RoomWords
  today: Day
}

interface Place {
  ID: number
  name: string
  parentID: number | null
}

/** Fills two demo hotels with housekeeping data: staff, rules, and what was done today. */
export function fillRooms(db: Database) {
  const houses = db.all<{ quorlID: number; language: string; timezone: string }>(
    `SELECT ID AS quorlID, language, timezone FROM quorls WHERE products LIKE '%"housekeeping"%' ORDER BY ID LIMIT 2`,
  )
  for (const { quorlID, language, timezone } of houses) {
    const words = language === defaultLanguage ? english : german
    const house = { quorlID, words, today: todayIn(db, quorlID) }
    addHouse(db, house)
    planDay(db, quorlID, 'housekeeping', house.today, { now: toUnixTime({ day: house.today, seconds: 0 }, timezone) })
    workMorning(db, house)
  }
}

const placesOf = (db: Database, quorlID: number) =>
  db.all<Place>(
    "SELECT ID, name, parentID FROM treeNodes WHERE quorlID = ? AND tree = 'locations' ORDER BY ID",
    quorlID,
  )

function addHouse(db: Database, house: House) {
  const { quorlID, words, today } = house
  const author = db.get<{ ID: number }>("SELECT ID FROM users WHERE login = 'manager'")!.ID
  const list = (quests: Quest[]) => saveChecklist(db, author, null, { quests, mode: 'alone' }).ID
  db.insert('workModules', {
    quorlID,
    flavour: 'housekeeping',
    settings: JSON.stringify({ basicSettings: defaultOperationsSettings }),
  })

  const routine = (type: string, name: string, stepGroup: string, followUpID: number | null = null) =>
    db.insert('routines', { quorlID, flavour: 'housekeeping', type, name, stepGroup, followUpID })
  const inspection = routine('inspection', words.inspection, 'rooms')
  const cleaning = routine('housekeeping', words.cleaning, 'rooms', inspection)
  const evening = routine('guestService', words.evening, 'evening')

  const places = placesOf(db, quorlID)
  const rooms = places.filter(({ name }) => /^\d{3}$/.test(name))
  const sections = new Map<number | null, number>()
  const sectionOf = (parentID: number | null, name: string) => {
    if (!sections.has(parentID)) sections.set(parentID, db.insert('workSections', { quorlID, name }))
    return sections.get(parentID)!
  }
  const unit = ({ ID, name }: Place, sectionID: number, more: object = {}) =>
    db.insert('workUnits', { quorlID, type: 'location', objID: ID, name, sectionID, ...more })

  const kinds: Record<'single' | 'double' | 'suite', number[]> = { single: [], double: [], suite: [] }
  const random = createRandom(quorlID)
  for (const room of rooms) {
    const floor = places.find(({ ID }) => ID === room.parentID)!
    const ID = unit(room, sectionOf(floor.ID, floor.name))
    const number = Number(room.name) % 100
    kinds[number === 1 || number === 12 ? 'suite' : random.once(4) ? 'single' : 'double'].push(ID)
  }
  const areas = places.filter(({ name }) => words.areaNames.includes(name))
  const common = areas.map(place => unit(place, sectionOf(null, words.publicAreas), areaState))

  const lists = {
    departure: list(questsOf(words.departure)),
    stayover: list(questsOf(words.stayover)),
    inspected: list(questsOf(words.inspected)),
    turndown: list(questsOf(words.turndown)),
    area: list(questsOf(words.area)),
  }
  const rules = (
    roomTypeID: number,
    routineID: number,
    cases: [settingCondition: string, credits: number, checklistID: number | null][],
  ) => {
    const settingGroupID = db.insert('settingGroups', { roomTypeID, routineID })
    for (const [settingCondition, credits, checklistID] of cases) {
      db.insert('workSettings', { settingGroupID, settingCondition, credits, checklistID, priority: 5 })
    }
  }
  const type = (name: string, taskFor: string, units: number[]) => {
    const ID = db.insert('roomTypes', { quorlID, flavour: 'housekeeping', name, taskFor })
    for (const unitID of units) db.insert('roomTypeUnits', { roomTypeID: ID, unitID })
    return ID
  }
  const types: Partial<Record<'single' | 'double' | 'suite', number>> = {}
  for (const kind of ['single', 'double', 'suite'] as const) {
    const suiteCredits = kind === 'suite' ? credits.suite : 0
    const ID = (types[kind] = type(words[kind], 'guestRooms', kinds[kind]))
    rules(ID, cleaning, [
      ['checkout', credits.checkout + suiteCredits, lists.departure],
      ['stay', credits.stay + suiteCredits, lists.stayover],
      ['checkin', 0, null],
    ])
    rules(ID, inspection, [
      ['checkout', credits.inspection, lists.inspected],
      ['stay', credits.inspection, null],
    ])
    if (kind === 'suite') rules(ID, evening, [['stay', credits.evening, lists.turndown]])
  }
  if (common.length)
    rules(type(words.publicAreas, 'commonAreas', common), cleaning, [['commonArea', credits.area, lists.area]])

  addStaff(db, house, { cleaning, inspection, evening }, [...sections.values()])
  addMinibars(db, house, types)
  addTags(db, quorlID, rooms.slice(0, 12))
  const labelIDs = addLabels(db, house, [cleaning, inspection, evening], list)
  addReservations(db, house, labelIDs)
  for (const { ID: objID } of rooms.filter(({ name }) => words.story.closed.includes(name))) {
    db.run(
      "UPDATE workUnits SET housekeepingStatus = 'out_of_order', frontOfficeStatus = 'out_of_order' WHERE objID = ? AND quorlID = ?",
      objID,
      quorlID,
    )
  }
  bookStays(db, quorlID, today)
}

/** Adds minibars. Single rooms have none. */
function addMinibars(db: Database, { quorlID, words }: House, types: { double?: number; suite?: number }) {
  const { name, articles } = words.minibar
  const typeID = db.insert('minibarTypes', { quorlID, title: name })
  for (const [title, price, commodityID, count] of articles) {
    const articleID = db.insert('minibarArticles', { quorlID, title, price: Math.round(price * 100), commodityID })
    db.insert('minibarContents', { typeID, articleID, count })
  }
  for (const roomTypeID of [types.double!, types.suite!]) db.insert('minibarRooms', { typeID, roomTypeID })
}

/** Adds tags for these rooms. */
function addTags(db: Database, quorlID: number, rooms: Place[]) {
  for (const { ID } of rooms) bindTag(db, addTag(db, quorlID).ID, 'roomLocation', ID)
}

interface Routines {
  cleaning: number
  inspection: number
  evening: number
}

/** Adds the staff. Supervisors inspect rooms, and also clean a few. */
function addStaff(
  db: Database,
  { quorlID, words }: House,
  { cleaning, inspection, evening }: Routines,
  sections: number[],
) {
  const people = db.all<{ ID: number; position: string }>(
    `SELECT users.ID, position FROM users JOIN groupMembers ON userID = users.ID JOIN groups ON groups.ID = groupID
     WHERE groups.quorlID = ?1 AND homequorlID = ?1 AND groups.name IN ('Housekeeping', 'Etage') ORDER BY users.ID`,
    quorlID,
  )
  const supervisors = people.filter(({ position }) => /supervisor|Hausdame/.test(position))
  const cleaners = people.filter(({ position }) => /attendant|Public|reinigung/.test(position))
  const rooms = sections.slice(0, -1)
  const staff = (routineID: number, userID: number, capacity: number, own: number[] = []) =>
    db.insert('routineStaff', { routineID, userID, capacity, sections: JSON.stringify(own) })
  cleaners.forEach(({ ID, position }, at) => {
    if (/Public/.test(position)) return void staff(cleaning, ID, 90, sections.slice(-1))
    // Each cleaner has a floor, and helps on the next one.
    const own = [at, at + 1].map(one => rooms[one % rooms.length]!)
    staff(cleaning, ID, 125, own)
    staff(evening, ID, 10, own)
  })
  // This group only gives permissions, so it is hidden: users write to the department.
  const groupID = db.insert('groups', { quorlID, name: words.supervisors, isOpen: 0, isPublic: 0 })
  grantAccess(db, quorlID, groupID, supervisorRights)
  for (const { ID } of supervisors) {
    db.insert('groupMembers', { groupID, userID: ID })
    staff(inspection, ID, 200)
    staff(cleaning, ID, 36, rooms.slice(0, 1))
  }
}

function addLabels(db: Database, { quorlID, words }: House, routines: number[], list: (quests: Quest[]) => number) {
  const IDs = new Map<string, number>()
  const add = ({ name, color, role, priority, credits = 0, conditions, options = {}, isPms, checklist }: DemoLabel) => {
    const quests = checklist?.map((text): Quest => ({ quest: `<p>${text}</p>`, questType: 'quest', response: 'none' }))
    const cases = Object.fromEntries(conditions.map(one => [one, { credits, checklistID: 0 }]))
    // If a room isn't cleaned, it isn't inspected, either.
    const own = role === 'interval' ? routines : routines.slice(0, 1)
    const ID = db.insert('workLabels', {
      quorlID,
      flavour: 'housekeeping',
      name,
      color,
      role: role ?? null,
      activationStatus: 'activated',
      createrType: isPms ? 'apiCustomer' : null,
      priority: priority ?? null,
      defaultCredits: credits,
      checklistID: quests ? list(quests) : null,
      activeRoutines: JSON.stringify(Object.fromEntries(own.map(ID => [ID, cases]))),
      options: JSON.stringify(options),
    })
    IDs.set(name, ID)
  }
  words.labels.forEach(add)
  const interval = words.labels.find(({ role }) => role === 'interval')!
  const guest = IDs.get(words.greenGuest)!
  db.update('workLabels', IDs.get(interval.name)!, {
    options: JSON.stringify({ ...interval.options, activePMSLabels: [guest] }),
  })
  return IDs
}

/** Connects the demo hotel to a reservation system. Some of its fields aren't mapped yet. */
function addReservations(db: Database, { quorlID, words }: House, labels: Map<string, number>) {
  const { system, request, notes, loyalty } = words.pms
  const customerID = db.insert('apiCustomers', { quorlID, name: system })
  const field = (externalObjID: string, objType: string) =>
    db.insert('pmsFields', { customerID, externalObjID, objType })
  field(notes, 'qvNote')
  const cards = field(loyalty, '')
  for (const externalObjID of ['Silver', 'Gold']) db.insert('pmsFields', { customerID, fieldID: cards, externalObjID })
  const requests = field(request, 'qvLabelField')
  const pmsLabels = words.labels.filter(({ isPms }) => isPms)
  for (const { name } of pmsLabels) {
    db.insert('pmsFields', {
      customerID,
      fieldID: requests,
      externalObjID: name,
      objType: 'qvLabelField',
      objID: labels.get(name)!,
    })
  }
  db.update('workLabels', labels.get(pmsLabels[0]!.name)!, { createrID: customerID })
}
