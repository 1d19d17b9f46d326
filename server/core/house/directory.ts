import type { QuorlLock } from '../../../api/directory.ts'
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

export function visibleQuorls(
  db: Database,
  session: Pick<Session, 'userID' | 'deviceID' | 'address' | 'isOwn'>,
): VisibleQuorls {
  const quorls = db.all<{ ID: number; approvedDevicesOnly: number; networks: string; state: QuorlLock | null }>(
    `SELECT quorls.ID, approvedDevicesOnly, networks, state
     FROM memberships
       JOIN quorls ON quorls.ID = memberships.quorlID
       LEFT JOIN devices ON devices.quorlID = quorls.ID AND devices.deviceID = ?
     WHERE memberships.userID = ? AND isActivated != '0'
     ORDER BY quorls.ID`,
    session.deviceID,
    session.userID,
  )
  const isLocked = (quorl: (typeof quorls)[number]) =>
    !session.isOwn && quorl.approvedDevicesOnly && quorl.state !== 'approved'
  const admitted = quorls.filter(quorl => !isLocked(quorl))
  const isHere = (quorl: (typeof quorls)[number]) =>
    session.isOwn || isInside(JSON.parse(quorl.networks), session.address)
  return {
    open: admitted.filter(isHere).map(quorl => quorl.ID),
    elsewhere: admitted.filter(quorl => !isHere(quorl)).map(quorl => quorl.ID),
    locked: Object.fromEntries(quorls.filter(isLocked).map(quorl => [quorl.ID, quorl.state ?? 'no_request'])),
  }
}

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
  nameStaleFor(app.db, ['rights', 'calendar'], userID)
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
    app.db.whenPossible(() => app.db.run('DELETE FROM staleNames WHERE session = ?', hash))
    reply.header('x-stavora-cache-update', stale.map(({ name }) => name).join(','))
  })
}
