import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import { hashOf } from '../../core/accounts/secrets.ts'
import { sessionOfApp, type Session } from '../../core/accounts/sessions.ts'
import { yieldToEventLoop } from '../../core/concurrency/yieldToEventLoop.ts'
import type { Database } from '../../core/data/database.ts'
import { pushLifetimeSeconds, type Delivery } from '../../core/sending/webPush.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { unixNow } from '../../core/time/time.ts'
import { countUnread } from '../../entries/notifications/unreadNotifications.ts'
import { createDueReminders } from '../../entries/notifications/reminders.ts'
import { unknownAddress } from '../externalMessage.ts'
import { pushMessageOf } from './message.ts'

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

interface QueuedPush extends Pick<Push, 'notificationID' | 'endpoint'> {
  /** Identifies what has happened, for new notifications. Messages about the same event are in one queue. */
  event?: string
}
/** "unsent": the user has read the notification already or wants no message now, or the push service rejected it. */
type PushResult = Delivery | 'unsent'

interface ProcessedPush extends QueuedPush {
  result: PushResult
}

const keyOf = ({ notificationID, endpoint }: QueuedPush) => `${notificationID} ${endpoint}`

/** Maximum number of messages in one queue that are sent at the same time. */
const maxParallel = 10

const findPush = (db: Database, { notificationID, endpoint }: QueuedPush) =>
  db.get<Push>(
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

/**
 * Counts entries with unread notifications, for the badge on the app icon. Caches the numbers, since counting reads all
 * unread notifications, and a user may get many messages at the same time.
 */
function createBadgeCounter(db: Database) {
  /** The number for each session. It is valid until the user's notifications change. */
  const badges = new Map<string, { count: number; change: number }>()
  return {
    count(session: Session): number {
      const { userID, hash } = session
      const row = db.get<{ lastChange: number }>('SELECT lastChange FROM notificationChanges WHERE userID = ?', userID)
      const change = row?.lastChange ?? 0
      const cached = badges.get(hash)
      if (cached?.change === change) return cached.count
      const count = countUnread(db, session)
      badges.set(hash, { count, change })
      return count
    },
    clearCache: () => badges.clear(),
  }
}

/**
 * Sends push messages as soon as there are new notifications. Those that can't be delivered are retried every minute.
 * Returns a function to call after creating notifications without a request.
 */
export function sendPushMessages(app: FastifyInstance) {
  const { db } = app
  const badgeCounter = createBadgeCounter(db)
  /** Sessions whose subscription has expired. With its next request, the app registers again. */
  const expiredSessions = new Set<string>()
  /** Messages that are in a queue already. */
  const queued = new Set<string>()
  const queues = new Map<string, QueuedPush[]>()
  /**
   * Results of messages that are processed, but not deleted from the database yet. Without this, phones would ring every
   * minute while the disk is full.
   */
  const unstoredResults = new Map<string, PushResult>()
  let lastQueuedID = db.get<{ notificationID: number }>('SELECT notificationID FROM pushedUntil')!.notificationID
  let isClosing = false

  async function deliver(push: Push): Promise<PushResult> {
    // Skip the message if the user has read the notification on another device, or if it is too old.
    if (!push.isOpen || push.timestamp < unixNow() - pushLifetimeSeconds) return 'unsent'
    const session = { ...push, hash: push.session, address: unknownAddress }
    const message = pushMessageOf(db, session, push.notificationID, badgeCounter.count)
    if (!message) return 'unsent'
    const client = { endpoint: push.endpoint, keys: JSON.parse(push.keys) }
    return app.webPush.send(client, JSON.stringify(message), hashOf(message.tag).slice(0, 32))
  }

  /** Sends a push message, unless that is no longer needed. */
  async function processPush(queuedPush: QueuedPush): Promise<PushResult> {
    const previousResult = unstoredResults.get(keyOf(queuedPush))
    if (previousResult) return previousResult
    const push = findPush(db, queuedPush)
    // The user has signed out, which has deleted the message.
    if (!push) return 'later'
    const result = await deliver(push).catch((err): PushResult => {
      app.log.error({ err }, 'A push service has rejected a message')
      return 'unsent'
    })
    if (result === 'gone' && !isClosing) {
      db.run('DELETE FROM pushClients WHERE endpoint = ?', push.endpoint)
      expiredSessions.add(push.session)
    }
    return result
  }

  /**
   * Marks the notifications that were sent, and deletes these messages, in a single transaction: every write to the disk
   * delays all other requests.
   */
  function storeResults(processed: ProcessedPush[]) {
    for (const push of processed) unstoredResults.set(keyOf(push), push.result)
    const sent = processed.filter(({ result }) => result === 'sent')
    db.transaction(() => {
      db.run(
        "UPDATE notifications SET isPushed = 1 WHERE ID IN (SELECT value ->> 'notificationID' FROM json_each(?))",
        JSON.stringify(sent),
      )
      db.run(
        `DELETE FROM pushes WHERE (notificationID, endpoint) IN (
           SELECT value ->> 'notificationID', value ->> 'endpoint' FROM json_each(?))`,
        JSON.stringify(processed),
      )
    })
    for (const push of processed) unstoredResults.delete(keyOf(push))
  }

  const logError = (err: unknown) => app.log.error({ err }, 'Sending a push message failed')

  async function processQueue(name: string, queue: QueuedPush[]) {
    queues.set(name, queue)
    let processedCount = 0
    // New messages may be added to the queue in the meantime.
    while (processedCount < queue.length && !isClosing) {
      const batch = queue.slice(processedCount, processedCount + maxParallel)
      processedCount += batch.length
      await processBatch(batch)
    }
    queues.delete(name)
    if (!queues.size) badgeCounter.clearCache()
    for (const push of queue) queued.delete(keyOf(push))
  }

  /** Sends these messages at the same time. Those that fail stay in the database, and are sent again later. */
  async function processBatch(batch: QueuedPush[]) {
    const processed: ProcessedPush[] = []
    async function processOrLog(push: QueuedPush) {
      try {
        const result = await processPush(push)
        if (result !== 'later') processed.push({ ...push, result })
      } catch (err) {
        logError(err)
      }
    }

    const processing: Promise<void>[] = []
    for (const push of batch) {
      // Handle other requests in between, however many queues there are.
      await yieldToEventLoop()
      if (isClosing) break
      processing.push(processOrLog(push))
    }
    await Promise.all(processing)
    if (!processed.length || isClosing) return
    try {
      storeResults(processed)
    } catch (err) {
      logError(err)
    }
  }

  /**
   * Adds messages to the queues. Each push service and each event has its own queue, so that neither a slow service nor
   * a message to a large group delays the others.
   */
  function sendAll(pushes: QueuedPush[]) {
    const newPushes = pushes.filter(push => !queued.has(keyOf(push)))
    for (const push of newPushes) queued.add(keyOf(push))
    const pushesByQueue = Map.groupBy(newPushes, ({ endpoint, event = '' }) => `${new URL(endpoint).host} ${event}`)
    for (const [queueName, queuePushes] of pushesByQueue) {
      const queue = queues.get(queueName)
      if (queue) queue.push(...queuePushes)
      else void processQueue(queueName, queuePushes)
    }
  }

  function queueNewNotifications() {
    if (isClosing) return
    const newestID = db.get<{ ID: number | null }>('SELECT max(ID) AS ID FROM notifications')?.ID
    if (!newestID || newestID <= lastQueuedID) return
    const pushes = db.transaction(() => {
      db.run(
        `INSERT INTO pushes (notificationID, endpoint)
         SELECT notifications.ID, endpoint
         FROM notifications CROSS JOIN sessions USING (userID) CROSS JOIN pushClients ON session = hash
         WHERE notifications.ID > ?`,
        lastQueuedID,
      )
      db.run('UPDATE pushedUntil SET notificationID = ?', newestID)
      return db.all<QueuedPush>(
        `SELECT notificationID, endpoint, concat_ws(' ', action, kind, entryID, dayID) AS event
         FROM pushes JOIN notifications ON ID = notificationID WHERE notificationID > ?`,
        lastQueuedID,
      )
    })
    lastQueuedID = newestID
    sendAll(pushes)
  }

  // After each response, look for new notifications, but handle requests that have arrived meanwhile first. Other hooks
  // don't wait for this.
  app.addHook('onResponse', async () => void setImmediate().then(queueNewNotifications).catch(logError))
  app.addHook('onSend', async (request, reply) => {
    const session = sessionOfApp(request)
    if (session && expiredSessions.delete(session.hash)) reply.header('x-reregister-push', '1')
  })
  everyMinute(app, 'Sending reminders', () => {
    const usersToRemind = db.all<{ userID: number }>(
      `SELECT DISTINCT userID FROM memorized
       WHERE remindTime <= ? AND remindTime IS NOT NULL AND hasReminded = 0`,
      unixNow(),
    )
    for (const { userID } of usersToRemind) createDueReminders(db, userID)
    queueNewNotifications()
    // Send those again that couldn't be delivered before.
    sendAll(db.all<QueuedPush>('SELECT notificationID, endpoint FROM pushes'))
  })
  app.addHook('preClose', async () => void (isClosing = true))
  return queueNewNotifications
}
