import type { QuorlLock } from '../../../api/house/directory.ts'
import type { FastifyInstance } from 'fastify'
import { isInside } from '../accounts/networks.ts'
import type { Session } from '../accounts/sessions.ts'
import type { Database } from '../data/database.ts'
import { unixNow } from '../time/time.ts'

/** What a session may see; every answer keeps to it. */
export interface VisibleQuorls {
  open: number[]
  /** Quorls whose content may not be read from where the request comes. The directory still knows them. */
  elsewhere: number[]
  /** Quorls of this person that wait until their administrators admit the device. */
  locked: Record<string, QuorlLock>
}

type Visitor = Pick<Session, 'deviceID' | 'address' | 'isOwn'>

interface Door {
  ID: number
  approvedDevicesOnly: number
  networks: string
  /** How far this device has come. */
  state: QuorlLock | null
}

const doorsOf = (db: Database, { deviceID }: Visitor, quorlIDs: string, value: number | string) =>
  db.all<Door>(
    `SELECT ID, approvedDevicesOnly, networks, state FROM quorls
       LEFT JOIN devices ON devices.quorlID = quorls.ID AND devices.deviceID = ?1
     WHERE ID IN (${quorlIDs}) ORDER BY ID`,
    deviceID,
    value,
  )

const isLocked = (door: Door, { isOwn }: Visitor) => !isOwn && !!door.approvedDevicesOnly && door.state !== 'approved'
const isHere = (door: Door, { isOwn, address }: Visitor) => isOwn || isInside(JSON.parse(door.networks), address)

export function visibleQuorls(db: Database, session: Visitor & Pick<Session, 'userID'>): VisibleQuorls {
  const workplaces = "SELECT quorlID FROM memberships WHERE userID = ?2 AND isActivated != '0'"
  const quorls = doorsOf(db, session, workplaces, session.userID)
  const admitted = quorls.filter(quorl => !isLocked(quorl, session))
  return {
    open: admitted.filter(quorl => isHere(quorl, session)).map(quorl => quorl.ID),
    elsewhere: admitted.filter(quorl => !isHere(quorl, session)).map(quorl => quorl.ID),
    locked: Object.fromEntries(
      quorls.filter(quorl => isLocked(quorl, session)).map(quorl => [quorl.ID, quorl.state ?? 'no_request']),
    ),
  }
}

/** Those of the quorls that let this device look into them from where it is, whoever works there. */
export const openDoors = (db: Database, visitor: Visitor, quorlIDs: number[]): number[] =>
  doorsOf(db, visitor, 'SELECT value FROM json_each(?2)', JSON.stringify(quorlIDs))
    .filter(door => !isLocked(door, visitor) && isHere(door, visitor))
    .map(({ ID }) => ID)

/** The same for the directory, which is also read from elsewhere. */
export function directoryQuorls(db: Database, session: Session): VisibleQuorls {
  const { open, elsewhere, locked } = visibleQuorls(db, session)
  return { open: [...open, ...elsewhere].sort((a, b) => a - b), elsewhere: [], locked }
}

/** To be called with every change of quorls, people, groups or memberships. */
export function directoryChanged(app: FastifyInstance, quorlIDs: number[]) {
  app.readyAnswers.clear()
  nameStale(app.db, ['baseData'], quorlIDs)
}

/** To be called with every change of a person, her groups or her memberships. */
export function personChanged(app: FastifyInstance, userID: number) {
  app.db.run('UPDATE users SET lastChange = ? WHERE ID = ?', unixNow(), userID)
  const places = app.db.all<{ quorlID: number }>('SELECT quorlID FROM memberships WHERE userID = ?', userID)
  directoryChanged(
    app,
    places.map(({ quorlID }) => quorlID),
  )
  nameStaleFor(app.db, ['rights', 'calendar', 'figures'], userID)
}

/** Everybody in these quorls hears with the next answer that what the app keeps under these names is out of date. */
export function nameStale(db: Database, names: string[], quorlIDs: number[]) {
  db.run(
    `INSERT OR IGNORE INTO staleNames (session, name)
     SELECT sessions.hash, names.value
     FROM json_each(?) AS names, sessions JOIN memberships ON memberships.userID = sessions.userID
     WHERE memberships.quorlID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(names),
    JSON.stringify(quorlIDs),
  )
}

/** The same for one person, wherever she works. */
export const nameStaleFor = (db: Database, names: string[], userID: number) =>
  db.run(
    `INSERT OR IGNORE INTO staleNames (session, name)
     SELECT hash, names.value FROM json_each(?) AS names, sessions WHERE userID = ?`,
    JSON.stringify(names),
    userID,
  )

export function tellStaleNames(app: FastifyInstance) {
  app.addHook('onSend', async (request, reply) => {
    // The app reads the header of good answers only.
    if (!request.session || reply.statusCode !== 200) return
    const stale = app.db.all<{ name: string }>('SELECT name FROM staleNames WHERE session = ?', request.session.hash)
    if (!stale.length) return
    const { hash } = request.session
    // The app reads anew at once: with a full disk it would be told so again by each of these answers.
    const isToldOnce = app.db.whenPossible(() => app.db.run('DELETE FROM staleNames WHERE session = ?', hash))
    if (isToldOnce) reply.header('x-stavora-cache-update', stale.map(({ name }) => name).join(','))
  })
}
