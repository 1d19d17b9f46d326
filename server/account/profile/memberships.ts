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
const setExternalStates = (db: Database, userID: number, quorlID: number, externalStates: string[]): boolean =>
  changeStates(db, userID, quorlID, states => [...externalStates, ...states.filter(state => !isExternalState(state))])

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

/**
 * Makes a user external in this hotel, without access to `lockedAreas`. `previousAreas` were locked when the form was
 * opened. Returns whether anything has changed.
 */
export function setExternal(
  db: Database,
  userID: number,
  quorlID: number,
  lockedAreas: string[],
  previousAreas?: string[] | null,
): boolean {
  db.run("UPDATE users SET role = 'external' WHERE ID = ?", userID)
  const locksIn = (memberOf: number) => statesOf(db, userID, memberOf).filter(isLock)
  const currentLocks = locksIn(quorlID)
  const newLocks = mergeList(lockedAreas, previousAreas, currentLocks)
  let isChanged = false
  for (const governedID of quorlsGovernedBy(db, userID, quorlID)) {
    // Areas that only the other hotel has locked stay locked there.
    const locks = mergeList(newLocks, currentLocks, locksIn(governedID))
    if (setExternalStates(db, userID, governedID, ['external', ...locks])) isChanged = true
  }
  return isChanged
}

/** Makes an external user internal. Returns whether anything has changed. */
export function setInternal(db: Database, userID: number, quorlID: number): boolean {
  db.run("UPDATE users SET role = '' WHERE ID = ? AND role = 'external'", userID)
  let isChanged = false
  for (const governedID of quorlsGovernedBy(db, userID, quorlID)) {
    if (setExternalStates(db, userID, governedID, [])) isChanged = true
  }
  return isChanged
}

/** Sets in which hotels the user's picture is visible. Returns whether anything has changed. */
export function showImages(db: Database, userID: number, visibility: Record<string, boolean> = {}): boolean {
  let isChanged = false
  for (const [quorlID, isVisible] of Object.entries(visibility)) {
    if (showImage(db, userID, Number(quorlID), isVisible)) isChanged = true
  }
  return isChanged
}

const showImage = (db: Database, userID: number, quorlID: number, isVisible: boolean): boolean =>
  changeStates(db, userID, quorlID, states => {
    const otherStates = states.filter(state => state !== 'showUserImage')
    return isVisible ? [...otherStates, 'showUserImage'] : otherStates
  })

/**
 * Three-way merge of a list: applies what the user has changed since `previous` to the current list. Without
 * `previous`, the user's list replaces the current one.
 */
export function mergeList<T>(wanted: T[], previous: T[] | undefined | null, current: T[]): T[] {
  if (!previous) return wanted
  const isChangedByUser = (item: T) => wanted.includes(item) !== previous.includes(item)
  const allItems = [...new Set([...current, ...wanted])]
  return allItems.filter(item => (isChangedByUser(item) ? wanted.includes(item) : current.includes(item)))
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
 * group no longer are. Returns whether anything has changed.
 */
export function setConnectedGroups(
  db: Database,
  userID: number,
  adminID: number,
  fromQuorlID: number,
  connections: ProfileRequest['connect'] = {},
): boolean {
  const openGroups = connectedGroups(db, adminID, fromQuorlID).filter(group => group.isOpen)
  let isChanged = false
  for (const [key, connection] of Object.entries(connections)) {
    const quorlID = Number(key)
    const openIDs = openGroups.filter(group => group.quorlID === quorlID).map(group => group.ID)
    const isFormerMember = hasLeft(db, userID, quorlID)
    const hasChangedGroups = isFormerMember
      ? setGroupsOfFormerMember(db, userID, quorlID, openIDs, connection)
      : setOpenGroups(db, userID, quorlID, openIDs, connection)
    if (!hasChangedGroups) continue
    isChanged = true
    const homeID = homeOf(db, userID)!
    const isNew = !isMember(db, userID, quorlID)
    // No upsert: its conflict clause would also apply to the triggers of this table.
    if (isNew) addMembership(db, userID, quorlID, homeID)
    if (quorlID !== homeID) updateActivation(db, userID, quorlID)
    // Plan from tomorrow on, because today the user may still work in another hotel.
    if (isNew || isFormerMember) {
      replanForPresence(db, userID, unixNow() + secondsPerDay, unixNow() + 365 * secondsPerDay, quorlID)
    }
  }
  if (isChanged) moveHome(db, userID)
  return isChanged
}

/**
 * Puts a user into the selected groups of a hotel. The administrator may only use the open groups: the user stays in all
 * others. Returns whether anything has changed.
 */
function setOpenGroups(
  db: Database,
  userID: number,
  quorlID: number,
  openIDs: number[],
  connection: ConnectedGroups,
): boolean {
  const currentIDs = groupsIn(db, userID, quorlID)
  const otherIDs = currentIDs.filter(groupID => !openIDs.includes(groupID))
  const latestIDs = mergeList(connection.groups.map(Number), previousGroups(connection), currentIDs)
  const selectedIDs = latestIDs.filter(groupID => openIDs.includes(groupID))
  return openIDs.length > 0 && setGroups(db, userID, quorlID, [...otherIDs, ...selectedIDs])
}

/**
 * Puts a user who had left a hotel into its groups again. They were still in their previous groups, but now only the
 * selected ones count. Returns whether anything has changed.
 */
function setGroupsOfFormerMember(
  db: Database,
  userID: number,
  quorlID: number,
  openIDs: number[],
  connection: ConnectedGroups,
): boolean {
  const latestIDs = mergeList(connection.groups.map(Number), previousGroups(connection), [])
  const selectedIDs = latestIDs.filter(groupID => openIDs.includes(groupID))
  if (!selectedIDs.length) return false
  db.run(
    'DELETE FROM groupMembers WHERE userID = ? AND groupID IN (SELECT ID FROM groups WHERE quorlID = ?)',
    userID,
    quorlID,
  )
  return setGroups(db, userID, quorlID, selectedIDs)
}

/** Adds a user to a hotel. If they are external in their home hotel, they are external here, too. */
function addMembership(db: Database, userID: number, quorlID: number, homeID: number) {
  const states = statesOf(db, userID, homeID).filter(isExternalState).join()
  db.insert('memberships', { quorlID, userID, states, acceptTime: null })
}

/** Outside of the home hotel, a membership is active as long as the user is in any group. */
function updateActivation(db: Database, userID: number, quorlID: number) {
  const isActivated = groupsIn(db, userID, quorlID).length ? '1' : '0'
  db.run('UPDATE memberships SET isActivated = ? WHERE userID = ? AND quorlID = ?', isActivated, userID, quorlID)
}

/**
 * Returns the groups that the user had when the form was opened. Undefined if the request doesn't say what has changed
 * since.
 */
function previousGroups({ groups, addedGroups, removedGroups }: ConnectedGroups): number[] | undefined {
  if (!removedGroups) return undefined
  const addedIDs = addedGroups.map(Number)
  const keptIDs = groups.map(Number).filter(groupID => !addedIDs.includes(groupID))
  return [...keptIDs, ...removedGroups.map(Number)]
}

export const groupsIn = (db: Database, userID: number, quorlID: number): number[] =>
  db
    .all<{ groupID: number }>(
      'SELECT groupID FROM groupMembers JOIN groups ON groups.ID = groupID WHERE userID = ? AND quorlID = ?',
      userID,
      quorlID,
    )
    .map(({ groupID }) => groupID)
