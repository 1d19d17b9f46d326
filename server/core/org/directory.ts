import type { QuorlLock } from '../../../api/org/directory.ts'
import type { FastifyInstance } from 'fastify'
import { isInNetworks } from '../accounts/networks.ts'
import { sessionOfApp, type Session } from '../accounts/sessions.ts'
import type { Database } from '../data/database.ts'
import { unixNow } from '../time/time.ts'

/** The hotels that a session may access. Every response is limited to them. */
export interface VisibleQuorls {
  accessibleIDs: number[]
  /** Hotels whose content is blocked in the current network. The directory still includes them. */
  elsewhere: number[]
  /** Hotels that are locked until an administrator approves this device. */
  locked: Record<string, QuorlLock>
}

type ClientContext = Pick<Session, 'deviceID' | 'address' | 'isOwn'>

interface QuorlAccess {
  ID: number
  approvedDevicesOnly: number
  networks: string
  /** State of the device's approval; null if none was requested. */
  state: QuorlLock | null
}

/** Reads who may access these hotels. `quorlIDsSql` selects them, and contains `value` as ?2. */
const readQuorlAccess = (db: Database, { deviceID }: ClientContext, quorlIDsSql: string, value: number | string) =>
  db.all<QuorlAccess>(
    `SELECT ID, approvedDevicesOnly, networks, state FROM quorls
       LEFT JOIN devices ON devices.quorlID = quorls.ID AND devices.deviceID = ?1
     WHERE ID IN (${quorlIDsSql}) ORDER BY ID`,
    deviceID,
    value,
  )

const isLocked = (quorl: QuorlAccess, { isOwn }: ClientContext) =>
  !isOwn && !!quorl.approvedDevicesOnly && quorl.state !== 'approved'
const isNetworkAllowed = (quorl: QuorlAccess, { isOwn, address }: ClientContext) =>
  isOwn || isInNetworks(JSON.parse(quorl.networks), address)

/** Returns the hotels where the user works, by whether the session may access them. */
export function visibleQuorls(db: Database, session: ClientContext & Pick<Session, 'userID'>): VisibleQuorls {
  const membershipsSql = "SELECT quorlID FROM memberships WHERE userID = ?2 AND isActivated != '0'"
  const visible: VisibleQuorls = { accessibleIDs: [], elsewhere: [], locked: {} }
  for (const quorl of readQuorlAccess(db, session, membershipsSql, session.userID)) {
    if (isLocked(quorl, session)) visible.locked[quorl.ID] = quorl.state ?? 'no_request'
    else if (isNetworkAllowed(quorl, session)) visible.accessibleIDs.push(quorl.ID)
    else visible.elsewhere.push(quorl.ID)
  }
  return visible
}

/** Returns the hotels that are accessible from this device and network, whatever the user's memberships. */
export const accessibleQuorls = (db: Database, client: ClientContext, quorlIDs: number[]): number[] =>
  readQuorlAccess(db, client, 'SELECT value FROM json_each(?2)', JSON.stringify(quorlIDs))
    .filter(quorl => !isLocked(quorl, client) && isNetworkAllowed(quorl, client))
    .map(({ ID }) => ID)

/** The hotels in a user's directory. Unlike `accessibleIDs`, `quorlIDs` includes those blocked in the current network. */
export interface DirectoryQuorls extends Pick<VisibleQuorls, 'locked'> {
  quorlIDs: number[]
}

export function directoryQuorls(db: Database, session: Session): DirectoryQuorls {
  const { accessibleIDs, elsewhere, locked } = visibleQuorls(db, session)
  return { quorlIDs: [...accessibleIDs, ...elsewhere].sort((a, b) => a - b), locked }
}

/** Call this after every change of hotels, users, groups or memberships. */
export function invalidateDirectory(app: FastifyInstance, quorlIDs: number[]) {
  app.responseCache.clear()
  invalidateClientCache(app.db, ['baseData'], quorlIDs)
}

/** Call this after every change of a user, their groups or their memberships. */
export function invalidateUser(app: FastifyInstance, userID: number) {
  app.db.run('UPDATE users SET lastChange = ? WHERE ID = ?', unixNow(), userID)
  const memberships = app.db.all<{ quorlID: number }>('SELECT quorlID FROM memberships WHERE userID = ?', userID)
  invalidateDirectory(
    app,
    memberships.map(({ quorlID }) => quorlID),
  )
  invalidateClientCacheOf(app.db, ['rights', 'calendar', 'figures'], userID)
}

/** Tells the apps of all users in these hotels, with their next response, to drop the data cached under these names. */
export function invalidateClientCache(db: Database, names: string[], quorlIDs: number[]) {
  db.run(
    `INSERT INTO staleNames (session, name)
     SELECT sessions.hash, names.value
     FROM json_each(?) AS names, sessions JOIN memberships ON memberships.userID = sessions.userID
     WHERE memberships.quorlID IN (SELECT value FROM json_each(?))
     ${sendAgainSql}`,
    JSON.stringify(names),
    JSON.stringify(quorlIDs),
  )
}

/** Like `invalidateClientCache()`, for one user in all hotels. */
export const invalidateClientCacheOf = (db: Database, names: string[], userID: number) =>
  db.run(
    `INSERT INTO staleNames (session, name)
     SELECT hash, names.value FROM json_each(?) AS names, sessions WHERE userID = ?
     ${sendAgainSql}`,
    JSON.stringify(names),
    userID,
  )

/** SQL for names that are stored already: sends them again if they were sent before this change. */
const sendAgainSql = 'ON CONFLICT DO UPDATE SET sentTime = 0 WHERE sentTime > 0'

/** How long the server waits for the app to confirm the names, before it sends them again. */
const confirmationSeconds = 5 * 60

/**
 * Sends the names that `invalidateClientCache()` has stored, with the next response of each session. Since a response may
 * get lost, the app confirms them: its later requests contain the time that came with the names.
 */
export function sendStaleNames(app: FastifyInstance) {
  const { db } = app
  app.addHook('onSend', async (request, reply) => {
    // The app reads these headers only from successful responses.
    const session = sessionOfApp(request)
    if (!session || reply.statusCode !== 200) return
    const { hash } = session
    if (!db.get('SELECT 1 FROM staleNames WHERE session = ?', hash)) return

    const confirmedTime = request.headers['x-stavora-cache-time']
    const now = unixNow()
    let rows: { name: string }[] = []
    // With a full disk, nothing is sent: the server couldn't store that it has sent the names, and the app would reload
    // after each response.
    db.tryToWrite(() => {
      // Delete only the names that came with the confirmed response: an earlier one may have been lost.
      db.run('DELETE FROM staleNames WHERE session = ? AND sentTime > 0 AND sentTime = ?', hash, Number(confirmedTime))
      rows = db.all(
        'UPDATE staleNames SET sentTime = ? WHERE session = ? AND sentTime <= ? RETURNING name',
        now,
        hash,
        now - confirmationSeconds,
      )
      // Older apps never confirm, and would reload every five minutes.
      if (confirmedTime === undefined) db.run('DELETE FROM staleNames WHERE session = ?', hash)
    })
    if (!rows.length) return
    reply.header('x-stavora-cache-update', rows.map(({ name }) => name).join(','))
    reply.header('x-stavora-cache-time', now)
  })
}
