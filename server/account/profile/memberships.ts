import type { ConnectedGroups, ProfileRequest } from '../../../api/account/account.ts'
import { isActiveUserSql } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { isAdminSql, modulesByLock } from '../../core/org/rights.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { replanForPresence } from './absencePlan.ts'
import { homeOf, isMember } from './profileRights.ts'

const statesOf = (db: Database, userID: number, quorlID: number): string[] =>
  db
    .get<{ states: string }>('SELECT states FROM memberships WHERE userID = ? AND quorlID = ?', userID, quorlID)
    ?.states.split(',') ?? []

/** Changes the `states` of a membership. Returns true if they are different now. */
function changeStates(db: Database, userID: number, quorlID: number, change: (states: string[]) => string[]): boolean {
  const row = db.get<{ states: string }>(
    'SELECT states FROM memberships WHERE userID = ? AND quorlID = ?',
    userID,
    quorlID,
  )
  if (!row) return false
  const states = change(row.states.split(',').filter(Boolean)).join()
  if (states === row.states) return false
  db.run('UPDATE memberships SET states = ? WHERE userID = ? AND quorlID = ?', states, userID, quorlID)
  return true
}

const isLock = (state: string) => state in modulesByLock
const isExternalState = (state: string) => state === 'external' || isLock(state)

/** Replaces the states that describe an external user and their locked areas. All others stay. */
const setAreaStates = (db: Database, userID: number, quorlID: number, wanted: string[]): boolean =>
  changeStates(db, userID, quorlID, states => [...wanted, ...states.filter(state => !isExternalState(state))])

export const isExternalAtHome = (db: Database, userID: number): boolean =>
  statesOf(db, userID, homeOf(db, userID)!).includes('external')

/**
 * Returns the hotels to which the settings for an external user apply. Those of the home hotel apply wherever the user
 * works.
 */
const quorlsGovernedBy = (db: Database, userID: number, quorlID: number): number[] =>
  db
    .all<{ quorlID: number }>(
      `SELECT quorlID FROM memberships
       WHERE userID = ?1 AND ?2 IN (quorlID, (SELECT homequorlID FROM users WHERE ID = ?1))`,
      userID,
      quorlID,
    )
    .map(place => place.quorlID)

/** Makes a user external in this hotel, without access to `lockedAreas`. */
export function setExternal(
  db: Database,
  userID: number,
  quorlID: number,
  lockedAreas: string[],
  previous?: string[] | null,
): boolean {
  db.run("UPDATE users SET role = 'external' WHERE ID = ?", userID)
  const locksIn = (place: number) => statesOf(db, userID, place).filter(isLock)
  const before = locksIn(quorlID)
  const wanted = mergeList(lockedAreas, previous, before)
  return quorlsGovernedBy(db, userID, quorlID)
    .map(place => setAreaStates(db, userID, place, ['external', ...mergeList(wanted, before, locksIn(place))]))
    .includes(true)
}

/** Makes an external user internal. */
export function setInternal(db: Database, userID: number, quorlID: number): boolean {
  db.run("UPDATE users SET role = '' WHERE ID = ? AND role = 'external'", userID)
  return quorlsGovernedBy(db, userID, quorlID)
    .map(place => setAreaStates(db, userID, place, []))
    .includes(true)
}

const showImage = (db: Database, userID: number, quorlID: number, isShown: boolean): boolean =>
  changeStates(db, userID, quorlID, states => [
    ...states.filter(state => state !== 'showUserImage'),
    ...(isShown ? ['showUserImage'] : []),
  ])

/** Sets in which hotels the user's picture is visible. Returns whether anything has changed. */
export const showImages = (db: Database, userID: number, isShown: Record<string, boolean> = {}): boolean =>
  Object.entries(isShown)
    .map(([quorlID, shown]) => showImage(db, userID, Number(quorlID), shown))
    .includes(true)

/** Three-way merge of a list: applies the changes between `previous` and `wanted` to `now`. */
export function mergeList<T>(wanted: T[], previous: T[] | undefined | null, now: T[]): T[] {
  if (!previous) return wanted
  const isOwnChange = (one: T) => wanted.includes(one) !== previous.includes(one)
  return [...new Set([...now, ...wanted])].filter(one => (isOwnChange(one) ? wanted : now).includes(one))
}

/**
 * Puts a user into these public groups of a hotel, and removes them from its other public groups. Groups of
 * administrators stay.
 */
export function setGroups(db: Database, userID: number, quorlID: number, groupIDs: number[]): boolean {
  const wanted = JSON.stringify(groupIDs)
  const left = db.run(
    `DELETE FROM groupMembers WHERE userID = ?1 AND groupID IN (
       SELECT ID FROM groups WHERE quorlID = ?2 AND isPublic != 0 AND ID NOT IN (SELECT value FROM json_each(?3)))`,
    userID,
    quorlID,
    wanted,
  )
  const joined = db.run(
    `INSERT OR IGNORE INTO groupMembers (userID, groupID)
     SELECT ?1, ID FROM groups WHERE quorlID = ?2 AND isPublic != 0 AND ID IN (SELECT value FROM json_each(?3))`,
    userID,
    quorlID,
    wanted,
  )
  return Number(left.changes) + Number(joined.changes) > 0
}

/**
 * Changes the home hotel of a user who has left it and works in another one. The administrators of the home hotel
 * manage the account.
 */
export const moveHome = (db: Database, userID: number) =>
  db.run(
    `UPDATE users SET homequorlID = (
       SELECT quorlID FROM memberships WHERE userID = users.ID AND isActivated != '0'
       ORDER BY quorlID != homequorlID, quorlID LIMIT 1)
     WHERE ID = ? AND ${isActiveUserSql}`,
    userID,
  )

interface ConnectedGroup {
  ID: number
  quorlID: number
  name: string
  isPublic: 1 | 2
  meta: string
  /** Whether the administrator may put users of their own hotel into this group. */
  isOpen: 0 | 1
}

/**
 * Returns the groups of the other hotels in the same chain. Administrators of a hotel in a chain may use all of its
 * groups.
 */
export const connectedGroups = (db: Database, adminID: number, quorlID: number) =>
  db.all<ConnectedGroup>(
    `SELECT groups.ID, quorlID, groups.name, isPublic, meta, isOpen OR ${isAdminSql('quorlID')} AS isOpen
     FROM groups JOIN quorls ON quorls.ID = quorlID
     WHERE chain = (SELECT chain FROM quorls WHERE ID = ?2) AND quorlID != ?2 AND isPublic != 0`,
    adminID,
    quorlID,
  )

/** Whether the user has left a hotel that isn't their home hotel. Its groups still contain former members. */
const hasLeft = (db: Database, userID: number, quorlID: number): boolean =>
  !!db.get(
    `SELECT 1 FROM memberships JOIN users ON users.ID = userID
     WHERE userID = ? AND quorlID = ? AND quorlID != homequorlID AND isActivated = '0'`,
    userID,
    quorlID,
  )

/**
 * Sets the groups of a user in connected hotels. Users with a first group there become members, and those without any
 * group no longer are. Groups that the administrator may not use stay, unless the user had left: then only the new ones
 * count.
 */
export function setConnectedGroups(
  db: Database,
  userID: number,
  adminID: number,
  fromQuorlID: number,
  connections: ProfileRequest['connect'] = {},
) {
  const open = connectedGroups(db, adminID, fromQuorlID).filter(group => group.isOpen)
  let isChanged = false
  for (const [key, connection] of Object.entries(connections)) {
    const quorlID = Number(key)
    const offered = open.filter(group => group.quorlID === quorlID).map(group => group.ID)
    const hasReturned = hasLeft(db, userID, quorlID)
    const present = hasReturned ? [] : groupsIn(db, userID, quorlID)
    const kept = present.filter(groupID => !offered.includes(groupID))
    const wanted = mergeList(connection.groups.map(Number), previousGroups(connection), present).filter(groupID =>
      offered.includes(groupID),
    )
    if (hasReturned) {
      if (!wanted.length) continue
      db.run(
        'DELETE FROM groupMembers WHERE userID = ? AND groupID IN (SELECT ID FROM groups WHERE quorlID = ?)',
        userID,
        quorlID,
      )
    }
    if (!offered.length || !setGroups(db, userID, quorlID, [...kept, ...wanted])) continue
    isChanged = true
    const home = homeOf(db, userID)!
    const isNew = !isMember(db, userID, quorlID)
    if (isNew) {
      const states = statesOf(db, userID, home).filter(isExternalState).join()
      db.insert('memberships', { quorlID, userID, states, acceptTime: null })
    }
    // No upsert: its conflict clause would also apply to the triggers of this table.
    if (quorlID !== home) {
      const isActivated = groupsIn(db, userID, quorlID).length ? '1' : '0'
      db.run('UPDATE memberships SET isActivated = ? WHERE userID = ? AND quorlID = ?', isActivated, userID, quorlID)
    }
    // Plan from tomorrow on, because today the user may still work in another hotel.
    if (isNew || hasReturned)
      replanForPresence(db, userID, unixNow() + secondsPerDay, unixNow() + 365 * secondsPerDay, quorlID)
  }
  if (isChanged) moveHome(db, userID)
  return isChanged
}

/**
 * Returns the groups that the user had when the form was opened. Undefined if the request doesn't say what has changed
 * since.
 */
const previousGroups = ({ groups, addedGroups, removedGroups }: ConnectedGroups): number[] | undefined =>
  removedGroups && [
    ...groups.map(Number).filter(groupID => !addedGroups.map(Number).includes(groupID)),
    ...removedGroups.map(Number),
  ]

export const groupsIn = (db: Database, userID: number, quorlID: number): number[] =>
  db
    .all<{ groupID: number }>(
      'SELECT groupID FROM groupMembers JOIN groups ON groups.ID = groupID WHERE userID = ? AND quorlID = ?',
      userID,
      quorlID,
    )
    .map(({ groupID }) => groupID)
