/*
 * Prepares a data folder in which one hotel is much larger than in the demo. It creates the app on
 * that folder, fills in the demo, then adds rooms, sections and cleaners, and finally has the day
 * booked, planned and partly worked. The function has the form that `openHotel` accepts as `fill`,
 * which runs before the server starts.
 */
import { createApp } from '../server/app.ts'
import { addNode } from '../server/core/org/trees.ts'
import { prepareDemo } from '../server/demo/index.ts'
import { workMorning } from '../server/demo/rooms/morning.ts'
import { bookStays } from '../server/demo/rooms/reservations.ts'
import { english as words } from '../server/demo/rooms/roomTexts.ts'
import { todayIn } from '../server/operations/works/days.ts'
import { planDay } from '../server/operations/planning/planDay.ts'
import { readSettings } from '../server/settings.ts'
import { password } from '../e2e/server.ts'

const quorlID = 1
const roomCount = 600
const cleanerCount = 80
const roomsPerFloor = 30

/** Fills a data folder with the demo, and extends its first hotel to 600 rooms and 80 cleaners. */
export async function fillLargeHotel(folder: string) {
  // `signIn` types this same password, so the demo users must be created with it.
  const settings = readSettings({ DATA_DIR: folder, DEMO_PASSWORD: password })
  const app = await createApp(settings)
  await prepareDemo(app.db, settings)
  const { db } = app
  const today = todayIn(db, quorlID)
  // Both helpers bind the hotel as the sole parameter and expect a row, so their SQL needs exactly
  // one placeholder and must match something.
  const count = (sql: string) => db.get<{ count: number }>(sql, quorlID)!.count
  const find = (sql: string) => db.get<{ ID: number }>(sql, quorlID)!.ID

  db.transaction(() => {
    // The existing works and days go first, so that `planDay` below plans the extended hotel from
    // scratch.
    db.run('DELETE FROM works WHERE quorlID = ?', quorlID)
    db.run('DELETE FROM workDays WHERE quorlID = ?', quorlID)
    db.run('DELETE FROM workTimes')
    db.run(
      "UPDATE workUnits SET housekeepingStatus = 'dirty' WHERE quorlID = ? AND housekeepingStatus != 'out_of_order'",
      quorlID,
    )
    const place = { tree: 'locations', quorlID, createTime: 1 } as const
    const house = find("SELECT ID FROM treeNodes WHERE quorlID = ? AND tree = 'locations' AND parentID IS NULL")
    // The new rooms all get the guest room type that has the most units: the rows are sorted by
    // that count, and the first is taken.
    const roomTypeID = find(
      `SELECT roomTypeID AS ID FROM roomTypes JOIN roomTypeUnits ON roomTypeID = roomTypes.ID
       WHERE quorlID = ? AND taskFor = 'guestRooms' GROUP BY roomTypeID ORDER BY count(*) DESC`,
    )
    const sections = db
      .all<{ ID: number }>('SELECT ID FROM workSections WHERE quorlID = ? ORDER BY ID', quorlID)
      .map(({ ID }) => ID)
    const existingRooms = count("SELECT count(*) AS count FROM workUnits WHERE quorlID = ? AND roomType = 'room'")
    // Adds only what is missing: with 100 existing rooms, 500 are created, and with 600 or more,
    // none.
    for (let index = 0; index < roomCount - existingRooms; index++) {
      // Floors start at 11 and have 30 rooms each. Index 29 gives room 1130, index 30 gives 1201,
      // and index 65 gives 1306.
      const floor = 11 + Math.floor(index / roomsPerFloor)
      const numberOnFloor = (index % roomsPerFloor) + 1
      // The first room of a floor creates its section, which stays the last in the list until the
      // next floor begins. That is why `sections.at(-1)` below is the right one.
      if (numberOnFloor === 1) sections.push(db.insert('workSections', { quorlID, name: `Floor ${floor}` }))
      const name = `${floor}${String(numberOnFloor).padStart(2, '0')}`
      const objID = addNode(db, { ...place, parentID: house, name })
      const unitID = db.insert('workUnits', { quorlID, type: 'location', objID, name, sectionID: sections.at(-1)! })
      db.insert('roomTypeUnits', { roomTypeID, unitID })
    }

    const cleaning = find("SELECT ID FROM routines WHERE quorlID = ? AND type = 'housekeeping'")
    const inspection = find("SELECT ID FROM routines WHERE quorlID = ? AND type = 'inspection'")
    // Removes the previous cleaners from the routine, so only the helpers created below are
    // assigned to it.
    db.run('DELETE FROM routineStaff WHERE routineID = ?', cleaning)
    for (let index = 0; index < cleanerCount; index++) {
      const name = `Helper Number${index}`
      const userID = db.insert('users', {
        name,
        givenName: 'Helper',
        surName: name,
        login: `helper${index}`,
        homequorlID: quorlID,
        lastChange: 1,
      })
      db.insert('memberships', { quorlID, userID })
      // Every tenth user inspects what the others have cleaned.
      if (index % 10 === 0) db.insert('routineStaff', { routineID: inspection, userID, capacity: 200 })
      // Hands out one section to each cleaner in turn. With 25 sections, cleaner 27 gets the one
      // at index 2, which cleaner 2 has as well.
      const ownSections = JSON.stringify([sections[index % sections.length]])
      db.insert('routineStaff', { routineID: cleaning, userID, capacity: 70, sections: ownSections })
    }
    // These steps come last because they should cover the new rooms and staff.
    bookStays(db, quorlID, today)
    planDay(db, quorlID, 'housekeeping', today)
    workMorning(db, { quorlID, words, today })
  })
  // Releases the database before a server is started on the same folder.
  await app.close()
}
