import type { ConnectedGroups, ProfileRequest } from '../../../api/account/account.ts'
import { worksSomewhere } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { adminOf, locks } from '../../core/house/rights.ts'
import { day, unixNow } from '../../core/time/time.ts'
import { presenceChanged } from './absencePlan.ts'
import { homeOf, isMember } from './editing.ts'

const statesOf = (db: Database, userID: number, quorlID: number): string[] =>
  db
    .get<{ states: string }>('SELECT states FROM memberships WHERE userID = ? AND quorlID = ?', userID, quorlID)
    ?.states.split(',') ?? []

/** Changes the words under `states` in which a membership differs from others. Tells whether anything is different now. */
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

const isLock = (state: string) => state in locks
const tellsOutside = (state: string) => state === 'external' || isLock(state)

/** Leaves only these of the states that tell an external person and her locks. */
const setAreaStates = (db: Database, userID: number, quorlID: number, wanted: string[]): boolean =>
  changeStates(db, userID, quorlID, states => [...wanted, ...states.filter(state => !tellsOutside(state))])

export const isExternalAtHome = (db: Database, userID: number): boolean =>
  statesOf(db, userID, homeOf(db, userID)!).includes('external')

/** Where it holds what a hotel says of somebody from outside: that of her own hotel counts wherever she works. */
const placesRuledBy = (db: Database, userID: number, quorlID: number): number[] =>
  db
    .all<{ quorlID: number }>(
      `SELECT quorlID FROM memberships
       WHERE userID = ?1 AND ?2 IN (quorlID, (SELECT homequorlID FROM users WHERE ID = ?1))`,
      userID,
      quorlID,
    )
    .map(place => place.quorlID)

/** Makes somebody an external person who is locked out of these areas. */
export function setExternal(
  db: Database,
  userID: number,
  quorlID: number,
  lockedAreas: string[],
  former?: string[] | null,
): boolean {
  db.run("UPDATE users SET role = 'external' WHERE ID = ?", userID)
  const locksIn = (place: number) => statesOf(db, userID, place).filter(isLock)
  const before = locksIn(quorlID)
  const wanted = withLatest(lockedAreas, former, before)
  return placesRuledBy(db, userID, quorlID)
    .map(place => setAreaStates(db, userID, place, ['external', ...withLatest(wanted, before, locksIn(place))]))
    .includes(true)
}

/** Makes an external person a colleague. */
export function setInternal(db: Database, userID: number, quorlID: number): boolean {
  db.run("UPDATE users SET role = '' WHERE ID = ? AND role = 'external'", userID)
  return placesRuledBy(db, userID, quorlID)
    .map(place => setAreaStates(db, userID, place, []))
    .includes(true)
}

const showImage = (db: Database, userID: number, quorlID: number, isShown: boolean): boolean =>
  changeStates(db, userID, quorlID, states => [
    ...states.filter(state => state !== 'showUserImage'),
    ...(isShown ? ['showUserImage'] : []),
  ])

/** By quorl: whether the person's picture is shown there. */
export const showImages = (db: Database, userID: number, isShown: Record<string, boolean> = {}): boolean =>
  Object.entries(isShown)
    .map(([quorlID, shown]) => showImage(db, userID, Number(quorlID), shown))
    .includes(true)

/** What is wished for a list, with what others have changed in it since it was read. */
export function withLatest<T>(wanted: T[], former: T[] | undefined | null, now: T[]): T[] {
  if (!former) return wanted
  const isOwnWish = (one: T) => wanted.includes(one) !== former.includes(one)
  return [...new Set([...now, ...wanted])].filter(one => (isOwnWish(one) ? wanted : now).includes(one))
}

/** Puts somebody into these public groups of a quorl, and out of all others. Those of the administrators stay. */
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

/** Whoever has left her home quorl and works in another one is at home there: its administrators look after her now. */
export const moveHome = (db: Database, userID: number) =>
  db.run(
    `UPDATE users SET homequorlID = (
       SELECT quorlID FROM memberships WHERE userID = users.ID AND isActivated != '0'
       ORDER BY quorlID != homequorlID, quorlID LIMIT 1)
     WHERE ID = ? AND ${worksSomewhere}`,
    userID,
  )

interface ConnectedGroup {
  ID: number
  quorlID: number
  name: string
  isPublic: 1 | 2
  meta: string
  /** Whether the administrator may give it to people of her quorl. */
  isOpen: 0 | 1
}

/** The groups of the other quorls in the same chain. Whoever administrates one of these gives all of its groups. */
export const connectedGroups = (db: Database, adminID: number, quorlID: number) =>
  db.all<ConnectedGroup>(
    `SELECT groups.ID, quorlID, groups.name, isPublic, meta, isOpen OR ${adminOf('quorlID')} AS isOpen
     FROM groups JOIN quorls ON quorls.ID = quorlID
     WHERE chain = (SELECT chain FROM quorls WHERE ID = ?2) AND quorlID != ?2 AND isPublic != 0`,
    adminID,
    quorlID,
  )

/** Whether somebody has left a quorl that isn't her home. She stays in its groups. */
const hasLeft = (db: Database, userID: number, quorlID: number): boolean =>
  !!db.get(
    `SELECT 1 FROM memberships JOIN users ON users.ID = userID
     WHERE userID = ? AND quorlID = ? AND quorlID != homequorlID AND isActivated = '0'`,
    userID,
    quorlID,
  )

/**
 * Whoever gets a first group in a connected quorl works there from now on; whoever loses the last one no longer does.
 * Groups that are not open to others stay as they are, unless she had left: then she has only those that she is given.
 */
export function connect(
  db: Database,
  userID: number,
  adminID: number,
  fromQuorlID: number,
  wishes: ProfileRequest['connect'] = {},
) {
  const open = connectedGroups(db, adminID, fromQuorlID).filter(group => group.isOpen)
  let isChanged = false
  for (const [key, wish] of Object.entries(wishes)) {
    const quorlID = Number(key)
    const offered = open.filter(group => group.quorlID === quorlID).map(group => group.ID)
    const isBack = hasLeft(db, userID, quorlID)
    const present = isBack ? [] : groupsIn(db, userID, quorlID)
    const kept = present.filter(groupID => !offered.includes(groupID))
    const wanted = withLatest(wish.groups.map(Number), formerOf(wish), present).filter(groupID =>
      offered.includes(groupID),
    )
    if (isBack) {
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
      const states = statesOf(db, userID, home).filter(tellsOutside).join()
      db.insert('memberships', { quorlID, userID, states, acceptTime: null })
    }
    // No upsert: its rule for conflicts would also hold for what the triggers of this table do.
    if (quorlID !== home) {
      const isActivated = groupsIn(db, userID, quorlID).length ? '1' : '0'
      db.run('UPDATE memberships SET isActivated = ? WHERE userID = ? AND quorlID = ?', isActivated, userID, quorlID)
    }
    // Today she may still be at work where she was.
    if (isNew || isBack) presenceChanged(db, userID, unixNow() + day, unixNow() + 365 * day, quorlID)
  }
  if (isChanged) moveHome(db, userID)
  return isChanged
}

/** The groups that the form began with, where it tells what has come and gone since. */
const formerOf = ({ groups, addedGroups, removedGroups }: ConnectedGroups): number[] | undefined =>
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
