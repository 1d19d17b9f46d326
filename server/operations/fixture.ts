import type { Day } from '../../api/time/days.ts'
import type { WorkGroup } from '../../api/operations/works/records.ts'
import { expect, onTestFinished } from 'vitest'
import type { Database } from '../core/data/database.ts'
import { addNode } from '../core/org/trees.ts'
import { grantAccess } from '../core/org/memberRights.ts'
import { openHotel } from '../testing/fixture.ts'
import { todayIn } from './works/days.ts'
import { dayText } from './works/records.ts'

/**
 * After each test: checks that the current assignees and "do not disturb" states are also in the history, which
 * analytics needs.
 */
function expectCompleteHistory(db: Database) {
  const missing = db.all(
    `SELECT 'work' AS what, ID FROM works
     WHERE userID IS NOT (SELECT userID FROM workAssignments WHERE workID = works.ID ORDER BY ID DESC LIMIT 1)
     UNION ALL SELECT 'room', ID FROM workUnits
     WHERE isDnd != coalesce((SELECT event = 'dnd' FROM roomEvents
       WHERE unitID = workUnits.ID AND event IN ('dnd', 'dndOver') ORDER BY ID DESC LIMIT 1), 0)`,
  )
  expect(missing, 'changed without giveWork() or changeRoom()').toEqual([])
}

/**
 * Seaview cleans and inspects three rooms. In 101 a guest stays, in 102 one guest leaves and another arrives, and 103
 * is vacant. Ben cleans; Ann inspects and manages.
 */
export async function createRoomTestHotel() {
  const hotel = await openHotel()
  const { db } = hotel.app
  onTestFinished(() => expectCompleteHistory(db))
  const today = todayIn(db, 1)
  const [ann, ben, cem] = [hotel.enter(1), hotel.enter(2), hotel.enter(3)]
  db.run(`UPDATE quorls SET products = '["housekeeping","ppm"]'`)
  db.run("INSERT INTO workModules (quorlID, flavour) VALUES (1, 'housekeeping')")
  const routine = (type: string, followUpID: number | null) =>
    db.insert('routines', { quorlID: 1, flavour: 'housekeeping', type, name: type, stepGroup: 'rooms', followUpID })
  const inspection = routine('inspection', null)
  const cleaning = routine('housekeeping', inspection)
  grantAccess(db, 1, null, { ppm: ['read'] })
  for (const [routineID, userID] of [
    [cleaning, 2],
    [inspection, 1],
  ]) {
    db.insert('routineStaff', { routineID: routineID!, userID: userID!, capacity: 100 })
  }

  const locationID = addNode(db, { tree: 'locations', quorlID: 1, parentID: null, name: 'Seaview', createTime: 1 })
  const roomTypeID = db.insert('roomTypes', {
    quorlID: 1,
    flavour: 'housekeeping',
    name: 'Double',
    taskFor: 'guestRooms',
  })
  const rooms = ['101', '102', '103'].map(name => {
    const objID = addNode(db, { tree: 'locations', quorlID: 1, parentID: locationID, name, createTime: 1 })
    const frontOfficeStatus = name === '103' ? 'vacant' : 'occupied'
    const housekeepingStatus = name === '103' ? 'inspected' : 'dirty'
    const state = { frontOfficeStatus, housekeepingStatus }
    const unitID = db.insert('workUnits', { quorlID: 1, type: 'location', objID, name, ...state })
    db.insert('roomTypeUnits', { roomTypeID, unitID })
    return unitID
  }) as [number, number, number]
  for (const routineID of [cleaning, inspection]) {
    const settingGroupID = db.insert('settingGroups', { roomTypeID, routineID })
    for (const settingCondition of ['checkout', 'stay']) {
      db.insert('workSettings', { settingGroupID, settingCondition, credits: 5, priority: 5 })
    }
  }
  const stay = (unitID: number, arrival: Day, departure: Day, state: string) =>
    db.insert('stays', { unitID, arrival, departure, eta: 840, etd: 660, state })
  stay(rooms[0], today - 1, today + 2, 'here')
  const leaving = stay(rooms[1], today - 2, today, 'here')
  stay(rooms[1], today, today + 1, 'expected')

  const call = async (who: object, path: string, body: object) =>
    (await hotel.post(`/housekeeping/${path}`, body, { ...who })).json()
  const day = dayText(today)
  return {
    ...hotel,
    db,
    today,
    ann,
    ben,
    cem,
    rooms,
    cleaning,
    inspection,
    roomTypeID,
    leaving: { ID: leaving, unitID: rooms[1], departure: today },
    call,
    /** Returns the open work of a user, and the unassigned work. */
    async mine(who: object, userID: number, more: object = {}): Promise<WorkGroup[]> {
      const request = {
        userID,
        day,
        filterStatus: 'open',
        quorlID: 1,
        orderBy: 'priority',
        basicSettingsType: 'housekeeping',
      }
      return (await call(who, 'allocatedWork/getByUser', { ...request, ...more })).workList
    },
    async all(): Promise<WorkGroup[]> {
      return (await call(ann, 'works.json', { quorlID: 1, day, basicSettingsType: 'housekeeping' })).workList
    },
    step: (who: object, work: { ID: unknown }, status: string, more: object = {}) =>
      call(who, 'allocatedWork/status', { workID: work.ID, status, ...more }),
  }
}
