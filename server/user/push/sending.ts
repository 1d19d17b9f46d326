import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import { everyMinute } from '../../core/everyMinute.ts'
import { hashOf } from '../../core/secrets.ts'
import { unixNow } from '../../core/time.ts'
import { pushLife, type Delivery } from '../../core/webPush.ts'
import { remindOfDue } from '../../entries/reminders.ts'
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

/** So many are on their way at once. */
const atOnce = 10
/** It can be anywhere. */
const address = '0.0.0.0'

/** Tells phones what is new for their people, as soon as it is. What can't be delivered now is tried every minute. */
export function tellPhones(app: FastifyInstance) {
  const { db } = app
  /** Sessions whose phones can't be reached any more: with its next request, the app registers anew. */
  const lost = new Set<string>()
  let newest = 0
  let round: Promise<void> | undefined
  let isOver = false

  async function deliver(push: Push): Promise<Delivery> {
    // Meanwhile she has seen it somewhere else, or it is old.
    if (!push.isOpen || push.timestamp < unixNow() - pushLife) return 'sent'
    const message = messageOf(db, { ...push, hash: push.session, address }, push.notificationID)
    if (!message) return 'sent'
    const to = { endpoint: push.endpoint, keys: JSON.parse(push.keys) }
    return app.webPush.send(to, JSON.stringify(message), hashOf(message.tag).slice(0, 32))
  }

  async function handle(push: Push) {
    const delivery = await deliver(push).catch((err): Delivery => {
      app.log.error({ err }, 'A push service refuses a message')
      return 'sent'
    })
    if (isOver || delivery === 'later') return
    db.run('DELETE FROM pushes WHERE notificationID = ? AND endpoint = ?', push.notificationID, push.endpoint)
    if (delivery === 'gone') {
      db.run('DELETE FROM pushClients WHERE endpoint = ?', push.endpoint)
      lost.add(push.session)
    }
  }

  async function sendAll() {
    let last: Pick<Push, 'notificationID' | 'endpoint'> = { notificationID: 0, endpoint: '' }
    while (!isOver) {
      const due = db.all<Push>(
        `SELECT notificationID, pushes.endpoint, keys, session, sessions.userID, homequorlID, deviceID, lastUse, timestamp,
           isOpen
         FROM pushes
           JOIN pushClients USING (endpoint)
           JOIN sessions ON hash = session
           JOIN users ON users.ID = sessions.userID
           JOIN notifications ON notifications.ID = notificationID
         WHERE (notificationID, pushes.endpoint) > (?, ?) ORDER BY notificationID, pushes.endpoint LIMIT ?`,
        last.notificationID,
        last.endpoint,
        atOnce,
      )
      if (!due.length) return
      last = due.at(-1)!
      newest = Math.max(newest, last.notificationID)
      const handled: Promise<void>[] = []
      for (const push of due) {
        // In between, others have their answers.
        await setImmediate()
        if (!isOver) handled.push(handle(push))
      }
      await Promise.all(handled)
    }
  }

  function start() {
    round ??= sendAll()
      .catch(err => app.log.error({ err }, 'Telling phones what is new failed'))
      .finally(() => (round = undefined))
  }

  app.addHook('onResponse', async () => {
    const waiting = isOver ? undefined : db.get<{ ID: number | null }>('SELECT max(notificationID) AS ID FROM pushes')
    if (waiting?.ID && waiting.ID > newest) start()
  })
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
    start()
  })
  app.addHook('preClose', async () => void (isOver = true))
}
