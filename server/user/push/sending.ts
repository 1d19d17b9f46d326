import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import { hashOf } from '../../core/accounts/secrets.ts'
import { pushLife, type Delivery } from '../../core/sending/webPush.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { unixNow } from '../../core/time/time.ts'
import { remindOfDue } from '../../entries/reminders.ts'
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
  let newest = db.get<{ notificationID: number }>('SELECT notificationID FROM pushedUntil')!.notificationID
  let isOver = false

  async function deliver(push: Push): Promise<Delivery> {
    // Meanwhile she has seen it somewhere else, or it is old.
    if (!push.isOpen || push.timestamp < unixNow() - pushLife) return 'sent'
    const message = messageOf(db, { ...push, hash: push.session, address: anywhere }, push.notificationID)
    if (!message) return 'sent'
    const to = { endpoint: push.endpoint, keys: JSON.parse(push.keys) }
    return app.webPush.send(to, JSON.stringify(message), hashOf(message.tag).slice(0, 32))
  }

  async function handle({ notificationID, endpoint }: Waiting) {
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
    if (!push) return
    const delivery = await deliver(push).catch((err): Delivery => {
      app.log.error({ err }, 'A push service refuses a message')
      return 'sent'
    })
    if (isOver || delivery === 'later') return
    db.run('DELETE FROM pushes WHERE notificationID = ? AND endpoint = ?', notificationID, endpoint)
    if (delivery === 'gone') {
      db.run('DELETE FROM pushClients WHERE endpoint = ?', endpoint)
      lost.add(push.session)
    }
  }

  const tellFailure = (err: unknown) => app.log.error({ err }, 'Telling a phone what is new failed')

  async function sendLine(name: string, line: Waiting[]) {
    lines.set(name, line)
    // It may grow meanwhile.
    for (let at = 0; at < line.length && !isOver;) {
      const next = line.slice(at, at + atOnce)
      at += next.length
      const handled: Promise<void>[] = []
      for (const push of next) {
        // In between, others have their answers.
        await setImmediate()
        if (!isOver) handled.push(handle(push).catch(tellFailure))
      }
      await Promise.all(handled)
    }
    lines.delete(name)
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
       WHERE remindTime <= ? AND remindTime IS NOT NULL AND hasReminded = 0
         AND userID IN (SELECT userID FROM sessions JOIN pushClients ON session = hash)`,
      unixNow(),
    )
    for (const { userID } of waiting) remindOfDue(db, userID)
    tellNews()
    sendAll(db.all<Waiting>('SELECT notificationID, endpoint FROM pushes'))
  })
  app.addHook('preClose', async () => void (isOver = true))
  return tellNews
}
