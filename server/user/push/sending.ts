import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import { hashOf } from '../../core/accounts/secrets.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import { nextTurn } from '../../core/aside/nextTurn.ts'
import { pushLife, type Delivery } from '../../core/sending/webPush.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { unixNow } from '../../core/time/time.ts'
import { countOpen } from '../../entries/notifications/openNotices.ts'
import { remindOfDue } from '../../entries/notifications/reminders.ts'
import { anywhere } from '../outsideWords.ts'
import { messageOf } from './message.ts'

interface Push {
  notificationID: number
  endpoint: string
  keys: string
  session: string
  userID: number
  homequorlID: number
  deviceID: string
  lastUse: number
  timestamp: number
  isOpen: number
}

interface Waiting extends Pick<Push, 'notificationID' | 'endpoint'> {
  /** What has happened, where that is new. */
  about?: string
}
const keyOf = ({ notificationID, endpoint }: Waiting) => `${notificationID} ${endpoint}`

/** To each push service so many are on their way at once. */
const atOnce = 10

/**
 * Tells phones what is new for their people, as soon as it is. What can't be delivered now is tried every minute. Gives
 * what has to be called for news that come without a request.
 */
export function tellPhones(app: FastifyInstance) {
  const { db } = app
  /** Sessions whose phones can't be reached any more: with its next request, the app registers anew. */
  const lost = new Set<string>()
  /** What stands in a line already. */
  const inLine = new Set<string>()
  const lines = new Map<string, Waiting[]>()
  /** What phones were told as long as that can't be noted: it would ring each minute while the disk is full. */
  const unnoted = new Set<string>()
  let newest = db.get<{ notificationID: number }>('SELECT notificationID FROM pushedUntil')!.notificationID
  let isOver = false

  /** On how many entries something was new for a session, as long as nothing has changed in its person's bell. */
  const badges = new Map<string, { count: number; change: number }>()
  /** Her whole bell is read for it, and much may reach her at once. */
  function badgeOf(session: Session): number {
    const { userID, hash } = session
    const row = db.get<{ lastChange: number }>('SELECT lastChange FROM notificationChanges WHERE userID = ?', userID)
    const change = row?.lastChange ?? 0
    const known = badges.get(hash)
    if (known?.change === change) return known.count
    const count = countOpen(db, session)
    badges.set(hash, { count, change })
    return count
  }

  async function deliver(push: Push): Promise<Delivery> {
    // Meanwhile she has seen it somewhere else, or it is old.
    if (!push.isOpen || push.timestamp < unixNow() - pushLife) return 'sent'
    const message = messageOf(db, { ...push, hash: push.session, address: anywhere }, push.notificationID, badgeOf)
    if (!message) return 'sent'
    const to = { endpoint: push.endpoint, keys: JSON.parse(push.keys) }
    return app.webPush.send(to, JSON.stringify(message), hashOf(message.tag).slice(0, 32))
  }

  /** Tells whether this phone needn't be told of it any more. */
  async function handle(waiting: Waiting): Promise<boolean> {
    if (unnoted.has(keyOf(waiting))) return true
    const { notificationID, endpoint } = waiting
    const push = db.get<Push>(
      `SELECT notificationID, endpoint, keys, session, sessions.userID, homequorlID, deviceID, lastUse, timestamp, isOpen
       FROM pushes
         JOIN pushClients USING (endpoint)
         JOIN sessions ON hash = session
         JOIN users ON users.ID = sessions.userID
         JOIN notifications ON notifications.ID = notificationID
       WHERE notificationID = ? AND endpoint = ?`,
      notificationID,
      endpoint,
    )
    // She has signed out.
    if (!push) return false
    const delivery = await deliver(push).catch((err): Delivery => {
      app.log.error({ err }, 'A push service refuses a message')
      return 'sent'
    })
    if (isOver || delivery === 'later') return false
    if (delivery === 'gone') {
      db.run('DELETE FROM pushClients WHERE endpoint = ?', endpoint)
      lost.add(push.session)
    }
    return true
  }

  /** All at once, since everybody waits for each change until it is on the disk. */
  function forget(told: Waiting[]) {
    for (const push of told) unnoted.add(keyOf(push))
    db.run(
      `DELETE FROM pushes WHERE (notificationID, endpoint) IN (
         SELECT value ->> 'notificationID', value ->> 'endpoint' FROM json_each(?))`,
      JSON.stringify(told),
    )
    for (const push of told) unnoted.delete(keyOf(push))
  }

  const tellFailure = (err: unknown) => app.log.error({ err }, 'Telling a phone what is new failed')

  async function sendLine(name: string, line: Waiting[]) {
    lines.set(name, line)
    // It may grow meanwhile.
    for (let at = 0; at < line.length && !isOver;) {
      const next = line.slice(at, at + atOnce)
      at += next.length
      const told: Waiting[] = []
      const handled: Promise<void>[] = []
      for (const push of next) {
        // In between, others have their answers, however many lines there are.
        await nextTurn()
        if (isOver) break
        const handling = handle(push).then(isTold => void (isTold && told.push(push)))
        handled.push(handling.catch(tellFailure))
      }
      await Promise.all(handled)
        .then(() => void (told.length && !isOver && forget(told)))
        .catch(tellFailure)
    }
    lines.delete(name)
    if (!lines.size) badges.clear()
    for (const push of line) inLine.delete(keyOf(push))
  }

  /**
   * Each push service has lines of its own, so that a slow one holds up no other; and so has all that happens, so that a
   * single person needn't wait until a whole group has heard the news.
   */
  function sendAll(pushes: Waiting[]) {
    const waiting = pushes.filter(push => !inLine.has(keyOf(push)))
    for (const push of waiting) inLine.add(keyOf(push))
    const named = Map.groupBy(waiting, ({ endpoint, about = '' }) => `${new URL(endpoint).host} ${about}`)
    for (const [name, pushes] of named) {
      const line = lines.get(name)
      if (line) line.push(...pushes)
      else void sendLine(name, pushes)
    }
  }

  function tellNews() {
    const last = isOver ? undefined : db.get<{ ID: number | null }>('SELECT max(ID) AS ID FROM notifications')?.ID
    if (!last || last <= newest) return
    const pushes = db.transaction(() => {
      db.run(
        `INSERT INTO pushes (notificationID, endpoint)
         SELECT notifications.ID, endpoint
         FROM notifications CROSS JOIN sessions USING (userID) CROSS JOIN pushClients ON session = hash
         WHERE notifications.ID > ?`,
        newest,
      )
      db.run('UPDATE pushedUntil SET notificationID = ?', last)
      return db.all<Waiting>(
        `SELECT notificationID, endpoint, concat_ws(' ', action, kind, entryID, dayID) AS about
         FROM pushes JOIN notifications ON ID = notificationID WHERE notificationID > ?`,
        newest,
      )
    })
    newest = last
    sendAll(pushes)
  }

  // Whoever has asked meanwhile comes first. Other hooks don't wait for it.
  app.addHook('onResponse', async () => void setImmediate().then(tellNews).catch(tellFailure))
  app.addHook('onSend', async (request, reply) => {
    if (request.session && lost.delete(request.session.hash)) reply.header('x-reregister-push', '1')
  })
  everyMinute(app, 'Reminding people', () => {
    const waiting = db.all<{ userID: number }>(
      `SELECT DISTINCT userID FROM memorized
       WHERE remindTime <= ? AND remindTime IS NOT NULL AND hasReminded = 0`,
      unixNow(),
    )
    for (const { userID } of waiting) remindOfDue(db, userID)
    tellNews()
    sendAll(db.all<Waiting>('SELECT notificationID, endpoint FROM pushes'))
  })
  app.addHook('preClose', async () => void (isOver = true))
  return tellNews
}
