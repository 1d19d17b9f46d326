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
import { createRandom, type Random } from '../random.ts'
import { workMorning } from './morning.ts'
import { bookStays } from './reservations.ts'
import { english, german, questsOf, type DemoLabel, type RoomWords } from './roomTexts.ts'

/** Common areas have no guests, and get dirty every day. */
const areaState = { roomType: 'commonArea', housekeepingStatus: 'dirty', frontOfficeStatus: 'vacant' }

interface Hotel {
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
  const quorls = db.all<{ quorlID: number; language: string; timezone: string }>(
    `SELECT ID AS quorlID, language, timezone FROM quorls WHERE products LIKE '%"housekeeping"%' ORDER BY ID LIMIT 2`,
  )
  for (const { quorlID, language, timezone } of quorls) {
    const words = language === defaultLanguage ? english : german
    const today = todayIn(db, quorlID)
    const hotel = { quorlID, words, today }
    addHousekeeping(db, hotel)
    planDay(db, quorlID, 'housekeeping', today, { now: toUnixTime({ day: today, seconds: 0 }, timezone) })
    workMorning(db, hotel)
  }
}

const placesOf = (db: Database, quorlID: number) =>
  db.all<Place>(
    "SELECT ID, name, parentID FROM treeNodes WHERE quorlID = ? AND tree = 'locations' ORDER BY ID",
    quorlID,
  )

type RoomKind = 'single' | 'double' | 'suite'
type SaveChecklist = (quests: Quest[]) => number

/** Adds everything that housekeeping needs: rooms with their types, rules, staff and equipment, and the guests. */
function addHousekeeping(db: Database, hotel: Hotel) {
  const { quorlID, words, today } = hotel
  const authorID = db.get<{ ID: number }>("SELECT ID FROM users WHERE login = 'manager'")!.ID
  const addChecklist: SaveChecklist = quests => saveChecklist(db, authorID, null, { quests, mode: 'alone' }).ID
  db.insert('workModules', {
    quorlID,
    flavour: 'housekeeping',
    settings: JSON.stringify({ basicSettings: defaultOperationsSettings }),
  })
  const routines = addRoutines(db, hotel)
  const places = placesOf(db, quorlID)
  const rooms = places.filter(({ name }) => /^\d{3}$/.test(name))
  const { unitsByKind, commonAreas, sectionIDs } = addUnits(db, hotel, places, rooms)
  const typeIDs = addRoomTypes(db, hotel, routines, unitsByKind, commonAreas, addChecklist)

  addStaff(db, hotel, routines, sectionIDs)
  addMinibars(db, hotel, [typeIDs.double, typeIDs.suite])
  addTags(db, quorlID, rooms.slice(0, 12))
  const labelIDs = addLabels(db, hotel, routines, addChecklist)
  addReservations(db, hotel, labelIDs)
  for (const { ID: objID } of rooms.filter(({ name }) => words.story.closed.includes(name))) {
    db.run(
      "UPDATE workUnits SET housekeepingStatus = 'out_of_order', frontOfficeStatus = 'out_of_order' WHERE objID = ? AND quorlID = ?",
      objID,
      quorlID,
    )
  }
  bookStays(db, quorlID, today)
}

interface Routines {
  cleaning: number
  inspection: number
  evening: number
}

function addRoutines(db: Database, { quorlID, words }: Hotel): Routines {
  const common = { quorlID, flavour: 'housekeeping' }
  const inspection = db.insert('routines', {
    ...common,
    type: 'inspection',
    name: words.inspection,
    stepGroup: 'rooms',
    followUpID: null,
  })
  const cleaning = db.insert('routines', {
    ...common,
    type: 'housekeeping',
    name: words.cleaning,
    stepGroup: 'rooms',
    // Each cleaned room is inspected.
    followUpID: inspection,
  })
  const evening = db.insert('routines', {
    ...common,
    type: 'guestService',
    name: words.evening,
    stepGroup: 'evening',
    followUpID: null,
  })
  return { cleaning, inspection, evening }
}

/** Adds the work units of all rooms and common areas. Each floor is a section, and so are all common areas together. */
function addUnits(db: Database, { quorlID, words }: Hotel, places: Place[], rooms: Place[]) {
  const sections = new Map<number | null, number>()
  function sectionOf(floorID: number | null, name: string): number {
    const sectionID = sections.get(floorID) ?? db.insert('workSections', { quorlID, name })
    sections.set(floorID, sectionID)
    return sectionID
  }
  const addUnit = ({ ID, name }: Place, sectionID: number, state: object = {}) =>
    db.insert('workUnits', { quorlID, type: 'location', objID: ID, name, sectionID, ...state })

  const unitsByKind: Record<RoomKind, number[]> = { single: [], double: [], suite: [] }
  const random = createRandom(quorlID)
  for (const room of rooms) {
    const floor = places.find(({ ID }) => ID === room.parentID)!
    const unitID = addUnit(room, sectionOf(floor.ID, floor.name))
    unitsByKind[kindOfRoom(room, random)].push(unitID)
  }
  const areas = places.filter(({ name }) => words.areaNames.includes(name))
  const commonAreas = areas.map(area => addUnit(area, sectionOf(null, words.publicAreas), areaState))
  return { unitsByKind, commonAreas, sectionIDs: [...sections.values()] }
}

/** The first and the twelfth room of each floor are suites. */
function kindOfRoom({ name }: Place, random: Random): RoomKind {
  const numberOnFloor = Number(name) % 100
  if (numberOnFloor === 1 || numberOnFloor === 12) return 'suite'
  return random.once(4) ? 'single' : 'double'
}

/** Adds the room types, with what each routine has to do in them. Returns the IDs of the types for guest rooms. */
function addRoomTypes(
  db: Database,
  { quorlID, words }: Hotel,
  { cleaning, inspection, evening }: Routines,
  unitsByKind: Record<RoomKind, number[]>,
  commonAreas: number[],
  addChecklist: SaveChecklist,
): Record<RoomKind, number> {
  const checklists = {
    departure: addChecklist(questsOf(words.departure)),
    stayover: addChecklist(questsOf(words.stayover)),
    inspected: addChecklist(questsOf(words.inspected)),
    turndown: addChecklist(questsOf(words.turndown)),
    area: addChecklist(questsOf(words.area)),
  }
  function addRoomType(name: string, taskFor: string, unitIDs: number[]): number {
    const roomTypeID = db.insert('roomTypes', { quorlID, flavour: 'housekeeping', name, taskFor })
    for (const unitID of unitIDs) db.insert('roomTypeUnits', { roomTypeID, unitID })
    return roomTypeID
  }

  const typeIDs: Record<RoomKind, number> = { single: 0, double: 0, suite: 0 }
  for (const kind of ['single', 'double', 'suite'] as const) {
    const suiteCredits = kind === 'suite' ? credits.suite : 0
    const roomTypeID = addRoomType(words[kind], 'guestRooms', unitsByKind[kind])
    typeIDs[kind] = roomTypeID
    addRules(db, roomTypeID, cleaning, [
      ['checkout', credits.checkout + suiteCredits, checklists.departure],
      ['stay', credits.stay + suiteCredits, checklists.stayover],
      ['checkin', 0, null],
    ])
    addRules(db, roomTypeID, inspection, [
      ['checkout', credits.inspection, checklists.inspected],
      ['stay', credits.inspection, null],
    ])
    if (kind === 'suite') addRules(db, roomTypeID, evening, [['stay', credits.evening, checklists.turndown]])
  }
  if (commonAreas.length) {
    const roomTypeID = addRoomType(words.publicAreas, 'commonAreas', commonAreas)
    addRules(db, roomTypeID, cleaning, [['commonArea', credits.area, checklists.area]])
  }
  return typeIDs
}

/** Sets what a routine has to do in rooms of a type, for each state of a room. */
function addRules(
  db: Database,
  roomTypeID: number,
  routineID: number,
  rules: [state: string, credits: number, checklistID: number | null][],
) {
  const settingGroupID = db.insert('settingGroups', { roomTypeID, routineID })
  for (const [settingCondition, credits, checklistID] of rules) {
    db.insert('workSettings', { settingGroupID, settingCondition, credits, checklistID, priority: 5 })
  }
}

/** Adds minibars to rooms of these types. */
function addMinibars(db: Database, { quorlID, words }: Hotel, roomTypeIDs: number[]) {
  const { name, articles } = words.minibar
  const typeID = db.insert('minibarTypes', { quorlID, title: name })
  for (const [title, price, commodityID, count] of articles) {
    const articleID = db.insert('minibarArticles', { quorlID, title, price: Math.round(price * 100), commodityID })
    db.insert('minibarContents', { typeID, articleID, count })
  }
  for (const roomTypeID of roomTypeIDs) db.insert('minibarRooms', { typeID, roomTypeID })
}

/** Adds tags for these rooms. */
function addTags(db: Database, quorlID: number, rooms: Place[]) {
  for (const { ID } of rooms) bindTag(db, addTag(db, quorlID).ID, 'roomLocation', ID)
}

/** Adds the staff. Supervisors inspect rooms, and also clean a few. The last section contains the common areas. */
function addStaff(
  db: Database,
  { quorlID, words }: Hotel,
  { cleaning, inspection, evening }: Routines,
  sectionIDs: number[],
) {
  const people = db.all<{ ID: number; position: string }>(
    `SELECT users.ID, position FROM users JOIN groupMembers ON userID = users.ID JOIN groups ON groups.ID = groupID
     WHERE groups.quorlID = ?1 AND homequorlID = ?1 AND groups.name IN ('Housekeeping', 'Etage') ORDER BY users.ID`,
    quorlID,
  )
  const supervisors = people.filter(({ position }) => /supervisor|Hausdame/.test(position))
  const cleaners = people.filter(({ position }) => /attendant|Public|reinigung/.test(position))
  const floors = sectionIDs.slice(0, -1)
  const commonAreas = sectionIDs.slice(-1)
  const addToRoutine = (routineID: number, userID: number, capacity: number, sections: number[] = []) =>
    db.insert('routineStaff', { routineID, userID, capacity, sections: JSON.stringify(sections) })
  for (const [index, { ID, position }] of cleaners.entries()) {
    if (/Public/.test(position)) {
      addToRoutine(cleaning, ID, 90, commonAreas)
      continue
    }
    // Each cleaner has a floor, and helps on the next one.
    const floor = floors[index % floors.length]!
    const nextFloor = floors[(index + 1) % floors.length]!
    addToRoutine(cleaning, ID, 125, [floor, nextFloor])
    addToRoutine(evening, ID, 10, [floor, nextFloor])
  }
  // This group only gives permissions, so it is hidden: users write to the department.
  const groupID = db.insert('groups', { quorlID, name: words.supervisors, isOpen: 0, isPublic: 0 })
  grantAccess(db, quorlID, groupID, supervisorRights)
  for (const { ID } of supervisors) {
    db.insert('groupMembers', { groupID, userID: ID })
    addToRoutine(inspection, ID, 200)
    addToRoutine(cleaning, ID, 36, floors.slice(0, 1))
  }
}

/** Adds the labels of rooms. Returns their IDs by name. */
function addLabels(db: Database, hotel: Hotel, routines: Routines, addChecklist: SaveChecklist): Map<string, number> {
  const { labels, greenGuest } = hotel.words
  const labelIDs = new Map<string, number>()
  for (const label of labels) labelIDs.set(label.name, addLabel(db, hotel, routines, label, addChecklist))

  // The rooms of guests who go without daily cleaning are cleaned in an interval.
  const interval = labels.find(({ role }) => role === 'interval')!
  const options = { ...interval.options, activePMSLabels: [labelIDs.get(greenGuest)!] }
  db.update('workLabels', labelIDs.get(interval.name)!, { options: JSON.stringify(options) })
  return labelIDs
}

function addLabel(
  db: Database,
  { quorlID }: Hotel,
  { cleaning, inspection, evening }: Routines,
  label: DemoLabel,
  addChecklist: SaveChecklist,
): number {
  const { name, color, role, priority, credits = 0, conditions, options = {}, isPms, checklist } = label
  const quests = checklist?.map((text): Quest => ({ quest: `<p>${text}</p>`, questType: 'quest', response: 'none' }))
  // If a room isn't cleaned, it isn't inspected, either.
  const routineIDs = role === 'interval' ? [cleaning, inspection, evening] : [cleaning]
  const creditsByState = Object.fromEntries(conditions.map(state => [state, { credits, checklistID: 0 }]))
  return db.insert('workLabels', {
    quorlID,
    flavour: 'housekeeping',
    name,
    color,
    role: role ?? null,
    activationStatus: 'activated',
    createrType: isPms ? 'apiCustomer' : null,
    priority: priority ?? null,
    defaultCredits: credits,
    checklistID: quests ? addChecklist(quests) : null,
    activeRoutines: JSON.stringify(Object.fromEntries(routineIDs.map(ID => [ID, creditsByState]))),
    options: JSON.stringify(options),
  })
}

/** Connects the demo hotel to a reservation system. Some of its fields aren't mapped yet. */
function addReservations(db: Database, { quorlID, words }: Hotel, labelIDs: Map<string, number>) {
  const { system, request, notes, loyalty } = words.pms
  const customerID = db.insert('apiCustomers', { quorlID, name: system })
  const addField = (externalObjID: string, objType: string) =>
    db.insert('pmsFields', { customerID, externalObjID, objType })
  addField(notes, 'qvNote')
  const loyaltyField = addField(loyalty, '')
  for (const externalObjID of ['Silver', 'Gold']) {
    db.insert('pmsFields', { customerID, fieldID: loyaltyField, externalObjID })
  }
  const requestField = addField(request, 'qvLabelField')
  const pmsLabels = words.labels.filter(({ isPms }) => isPms)
  for (const { name } of pmsLabels) {
    db.insert('pmsFields', {
      customerID,
      fieldID: requestField,
      externalObjID: name,
      objType: 'qvLabelField',
      objID: labelIDs.get(name)!,
    })
  }
  db.update('workLabels', labelIDs.get(pmsLabels[0]!.name)!, { createrID: customerID })
}
