import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { notificationsChanged } from '../../entries/telling/happenings.ts'
import { excerpt } from '../../entries/richText.ts'

/** In SQL: what others can do when she who has it goes home. A room in which she has paused waits for somebody, too. */
export const isLeftBehind = "status IN ('open', 'waiting', 'delay', 'rework', 'failed', 'paused')"

/** Who had a work then. */
export const holderAt = (db: Database, workID: number, time: number): number | undefined =>
  db.get<{ userID: number | null }>(
    'SELECT userID FROM workAssignments WHERE workID = ? AND createTime <= ? ORDER BY ID DESC LIMIT 1',
    workID,
    time,
  )?.userID ?? undefined

interface Told {
  ID: number
  userID: number
  timestamp: number
}
interface Named {
  ID: number
  name: string
}

/** What somebody was told of several rooms at once stays for those that she still has to do. */
function keepForOthers(db: Database, workID: number) {
  const told = db.all<Told>(
    `SELECT notifications.ID, notifications.userID, timestamp
     FROM workAssignments AS given CROSS JOIN notifications INDEXED BY openNotifications
       ON notifications.userID = given.userID AND timestamp = createTime
     WHERE workID = ? AND kind = 'workGroup' AND action = 'assign' AND isOpen = 1 AND text != ''`,
    workID,
  )
  for (const one of told) {
    const others = db.all<Named>(
      `SELECT works.ID, name FROM works JOIN workAssignments ON workID = works.ID JOIN workUnits ON workUnits.ID = unitID
       WHERE works.userID = ?1 AND works.ID != ?2 AND day = (SELECT day FROM works WHERE ID = ?2) AND createTime = ?3
         AND status NOT IN ('inspection_pending', 'done', 'inactive')
       ORDER BY works.ID`,
      one.userID,
      workID,
      one.timestamp,
    )
    tellOnlyOf(db, one, others)
  }
}

/** Who gets back one of several rooms that were taken from her at once still hears of the others. */
function keepForLost(db: Database, workID: number) {
  const told = db.all<Told>(
    `SELECT notifications.ID, notifications.userID, timestamp FROM works JOIN notifications USING (userID)
     WHERE works.ID = ? AND kind = 'workGroup' AND action = 'takeOff' AND isOpen = 1 AND text != ''`,
    workID,
  )
  for (const one of told) {
    const others = db.all<Named>(
      `SELECT works.ID, name FROM works AS back JOIN works USING (quorlID, flavour, day)
         JOIN workAssignments AS taken ON taken.workID = works.ID JOIN workUnits ON workUnits.ID = works.unitID
       WHERE back.ID = ?2 AND works.userID IS NOT ?1 AND taken.createTime = ?3 AND ?1 = (
         SELECT userID FROM workAssignments WHERE workID = works.ID AND ID < taken.ID ORDER BY ID DESC LIMIT 1)
       ORDER BY works.ID`,
      one.userID,
      workID,
      one.timestamp,
    )
    tellOnlyOf(db, one, others)
  }
}

/** Of the rooms that somebody has left at once, whoever hands them out still hears of those that nobody has. */
function keepForManagers(db: Database, workID: number) {
  const [left, former] = db.all<{ userID: number | null; createTime: number }>(
    'SELECT userID, createTime FROM workAssignments WHERE workID = ? ORDER BY ID DESC LIMIT 2',
    workID,
  )
  if (left?.userID !== null || !former) return
  const others = db.all<Named>(
    `SELECT works.ID, name FROM works AS given JOIN works USING (quorlID, flavour, day)
       JOIN workAssignments AS taken ON taken.workID = works.ID JOIN workUnits ON workUnits.ID = works.unitID
     WHERE given.ID = ?1 AND works.ID != ?1 AND works.userID IS NULL AND works.${isLeftBehind}
       AND taken.createTime = ?3 AND ?2 = (
         SELECT userID FROM workAssignments WHERE workID = works.ID AND ID < taken.ID ORDER BY ID DESC LIMIT 1)
     ORDER BY works.ID`,
    workID,
    former.userID,
    left.createTime,
  )
  if (!others.length) return
  const told = db.all<{ userID: number }>(
    `UPDATE notifications SET entryID = ?, text = ?
     WHERE kind = 'workGroup' AND dayID = 0 AND entryID IN (SELECT value FROM json_each(?))
       AND action = 'cancel' AND createrID = ? AND timestamp = ? AND isOpen = 1 RETURNING userID`,
    others[0]!.ID,
    namesOf(others),
    JSON.stringify([workID, ...others.map(({ ID }) => ID)]),
    former.userID,
    left.createTime,
  )
  if (told.length) notificationsChanged(db, JSON.stringify(told.map(({ userID }) => userID)))
}

const namesOf = (works: Named[]) =>
  works.length > 1 ? excerpt([...new Set(works.map(({ name }) => name))].join(', ')) : ''

function tellOnlyOf(db: Database, { ID, userID }: Told, works: Named[]) {
  if (works.length) db.update('notifications', ID, { entryID: works[0]!.ID, text: namesOf(works) })
  notificationsChanged(db, JSON.stringify([userID]))
}

/** What somebody was asked to do in a room is nothing to hear of when somebody else has it, or when its day is over. */
export function askNoLonger(db: Database, condition: string, ...values: number[]) {
  const told = db.all<{ userID: number }>(
    `UPDATE notifications SET isOpen = 0
     WHERE kind = 'workGroup' AND isAsked = 1 AND action != 'mention' AND isOpen = 1 AND ${condition} RETURNING userID`,
    ...values,
  )
  if (told.length) notificationsChanged(db, JSON.stringify(told.map(({ userID }) => userID)))
}

/** Whatever somebody was asked to do there, it is over. That it is no longer hers holds until she has it again. */
export function workIsOver(db: Database, workID: number) {
  keepForOthers(db, workID)
  keepForLost(db, workID)
  keepForManagers(db, workID)
  askNoLonger(
    db,
    "entryID = ? AND (action != 'takeOff' OR userID = (SELECT works.userID FROM works WHERE works.ID = entryID))",
    workID,
  )
}

/**
 * Says who has a work from now on, or that nobody has it. Works are given and taken nowhere else: they don't know
 * themselves who had them before, and since when.
 */
export function giveWork(
  db: Database,
  workID: number,
  userID: number | null,
  { isHandedOver = true, time = unixNow() } = {},
) {
  db.update('works', workID, { userID, isHandedOver: isHandedOver ? 1 : 0 })
  workIsOver(db, workID)
  db.insert('workAssignments', { workID, userID, createTime: time })
}
