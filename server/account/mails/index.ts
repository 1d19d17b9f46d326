import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import type { Session } from '../../core/accounts/sessions.ts'
import { yieldToEventLoop } from '../../core/concurrency/yieldToEventLoop.ts'
import type { Database } from '../../core/data/database.ts'
import type { Mail } from '../../core/sending/mail.ts'
import { blockingStep } from '../../core/org/access.ts'
import { publicBaseUrl } from '../../core/requests/address.ts'
import { isMailServerUnreachable } from '../../core/sending/outbox.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { secondsPerDay, secondsPerHour, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import type { Entry, EntryRef } from '../../entries/entry.ts'
import type { EmailItem, EntryKind } from '../../entries/entryKind.ts'
import { urgentTypes } from '../../entries/notifications/actionTypes.ts'
import { entryKinds } from '../../entries/entryKinds.ts'
import { placeAndTime, timeText } from '../../entries/notifications/entryTime.ts'
import { usersActiveSince } from '../../entries/notifications/notificationRoutes.ts'
import { unreadEntries, type NotificationRange } from '../../entries/notifications/unreadNotifications.ts'
import { entryReader } from '../../entries/requireEntry.ts'
import { scheduleSummary, readEmailOptions } from '../emailOptions.ts'
import { unknownAddress, externalMessage } from '../externalMessage.ts'
import { notificationKindOf } from '../push/options.ts'
import { composeMail, type Item, type MailPart } from './composeMail.ts'

/**
 * How long a notification must be unread before it is sent by email, and the minimum time between two emails to one
 * user.
 */
const delaySeconds = 15 * secondsPerMinute
/** A user counts as active if their app has polled the server within this time. */
const activeSeconds = 3 * secondsPerMinute
/** How long an urgent email waits while its push message can't be delivered. */
const maxPushDelay = 2 * secondsPerMinute
/** Maximum age of the notifications in an email. */
const maxAgeSeconds = 3 * secondsPerDay
/** Maximum delay of a daily summary. After that it is skipped. */
const maxSummaryDelay = 3 * secondsPerHour
/** Maximum number of entries in an email. */
const maxItems = 30
/** Number of notifications that are processed at a time, which takes a few milliseconds. */
const batchSize = 2000

/** A user who gets emails. `notificationMails` explains the markers `toldUntil` and `tellsUntil`. */
interface Recipient {
  userID: number
  toldUntil: number
  tellsUntil: number | null
  /** When the next daily summary is due, in Unix seconds. Null if the user gets none. */
  nextSummary: number | null
  homequorlID: number
  name: string
  email: string | null
  color: string
  isNew: 0 | 1
  /** Whether other users have the same email address. */
  isShared: 0 | 1
}

/**
 * Sends emails about notifications that were not read in the app, and a daily summary to users who want it:
 *
 *   urgent types, such as reminders     within a minute, with all other unread ones, unless the user has the app open
 *   action requests                     after 15 minutes, in one email with all others that are queued
 *   all others                          likewise, but users with a daily summary get them only in the summary
 *
 * What was sent to one of the user's devices as a push message is only in the summary. Between two emails are at least
 * 15 minutes, except for urgent ones.
 *
 * Stored markers prevent that a restart or an error loses or repeats notifications. The first one is for all users:
 *
 *   mailedUntil   notifications up to this ID are older than 15 minutes, and were queued if unread and not pushed
 *   toldUntil     notifications up to this ID need no more email to this user. The next email starts after it
 *   tellsUntil    the next email ends with this ID: with an urgent one, or where a failed attempt ended.
 *                 Null: it ends at `mailedUntil`
 *   isWaiting     1 if notifications are queued. They are sent when the last email (`mailTime`) is 15 minutes old;
 *                 an urgent one sets `mailTime` to 0, so that it needn't wait
 *
 * Example: `mailedUntil` is 50. Ben gets notification 52, and soon after that reminder 55. `tellsUntil` becomes 55, and
 * one email has both. Then `toldUntil` is 55, so nothing is repeated when `mailedUntil` passes 52.
 */
export function notificationMails(app: FastifyInstance) {
  if (!app.settings.smtpUrl) return
  const { db } = app
  let isClosing = false
  let isRunning = false

  async function sendAll() {
    while (!isClosing && queueNotifications(db)) await setImmediate()
    // While the mail server is unavailable, don't write emails: more notifications may arrive, and users may read some
    // of them. Later, one email covers the rest.
    if (!isClosing && !isMailServerUnreachable(db)) {
      queueUrgent(db)
      const lastMailUntil = unixNow() - delaySeconds
      await sendToEach(sendNotifications, () => findRecipient(db, 'isWaiting = 1 AND mailTime <= ?', lastMailUntil))
    }
    await sendToEach(sendSummary, () => findRecipient(db, 'nextSummary <= ?', unixNow()))
  }

  /** Sends an email to one recipient after the other, until `findNext` finds no more. */
  async function sendToEach(send: SendEmail, findNext: () => Recipient | undefined) {
    while (!isClosing) {
      const recipient = findNext()
      if (!recipient) return
      await sendOrPostpone(send, recipient)
      // Without this, the loop would block the server: thousands of users may be due at the same time, and most of them
      // get no email.
      await yieldToEventLoop()
    }
  }

  /** If an email can't be written, it is retried later, and the others are sent. */
  async function sendOrPostpone(send: SendEmail, recipient: Recipient) {
    try {
      await send(app, recipient)
    } catch (err) {
      if (isClosing) return
      app.log.error({ err }, 'Sending an email about notifications failed')
      const retryTime = unixNow() + delaySeconds
      const nextSummary = recipient.nextSummary === null ? null : Math.max(recipient.nextSummary, retryTime)
      db.update('noticeMails', recipient.userID, { mailTime: unixNow(), nextSummary }, 'userID')
    }
  }

  app.addHook('preClose', async () => void (isClosing = true))
  everyMinute(app, 'Sending notifications by email', () => {
    // The previous run may take longer than a minute.
    if (isRunning) return
    isRunning = true
    void sendAll()
      .catch((err: unknown) => {
        if (!isClosing) app.log.error({ err }, 'Sending notifications by email failed')
      })
      .finally(() => {
        isRunning = false
      })
  })
}

type SendEmail = (app: FastifyInstance, recipient: Recipient) => Promise<void>

/** Returns the ID of the last notification that was queued because of its age. */
const readMailedUntil = (db: Database): number =>
  db.get<{ notificationID: number }>('SELECT notificationID FROM mailedUntil')!.notificationID

/** Queues notifications that are old enough for the next email to their user. Returns true if there were any. */
function queueNotifications(db: Database): boolean {
  const mailedUntil = readMailedUntil(db)
  const batchEnd = Math.min(mailedUntil + batchSize, findLastDueID(db, mailedUntil))
  if (batchEnd <= mailedUntil) return false

  db.transaction(() => {
    // The user's next email starts after `toldUntil`. If one is waiting already, keep its start. Otherwise it starts
    // with the first of these notifications, or after the last email if that contained some of them.
    db.run(
      `INSERT INTO noticeMails (userID, toldUntil, isWaiting)
       SELECT userID, min(ID) - 1, 1 FROM notifications
       WHERE ID > ? AND ID <= ? AND isOpen = 1 AND isPushed = 0 GROUP BY userID
       ON CONFLICT DO UPDATE
         SET toldUntil = iif(isWaiting, toldUntil, max(toldUntil, excluded.toldUntil)), isWaiting = 1`,
      mailedUntil,
      batchEnd,
    )
    db.run('UPDATE mailedUntil SET notificationID = ?', batchEnd)
  })
  return true
}

/** Returns the ID up to which notifications are old enough for an email. */
function findLastDueID(db: Database, mailedUntil: number): number {
  const firstRecent = db.get<{ ID: number }>(
    'SELECT ID FROM notifications WHERE ID > ? AND timestamp > ? ORDER BY ID LIMIT 1',
    mailedUntil,
    unixNow() - delaySeconds,
  )
  const newestID = db.get<{ ID: number | null }>('SELECT max(ID) AS ID FROM notifications')!.ID ?? 0
  return firstRecent ? firstRecent.ID - 1 : newestID
}

/**
 * Queues notifications for a certain time, such as reminders, to be sent immediately, together with all others that are
 * unread. Users who are using the app are left out, and notifications whose push message is yet to be sent. The plus
 * signs keep SQLite from reading all notifications that were ever unread.
 */
const queueUrgent = (db: Database) =>
  db.run(
    `INSERT INTO noticeMails (userID, toldUntil, tellsUntil, isWaiting)
     SELECT userID, notificationID, max(ID), 1 FROM mailedUntil CROSS JOIN notifications ON ID > notificationID
     WHERE +isOpen = 1 AND +isPushed = 0 AND action IN (SELECT value FROM json_each(?))
       AND (timestamp <= ? OR (
         notifications.ID <= (SELECT notificationID FROM pushedUntil)
         AND NOT EXISTS (SELECT 1 FROM pushes WHERE pushes.notificationID = notifications.ID)))
       AND userID NOT IN (SELECT value FROM json_each(?)) GROUP BY userID
     ON CONFLICT DO UPDATE SET tellsUntil = excluded.tellsUntil, isWaiting = 1, mailTime = 0
       WHERE noticeMails.tellsUntil IS NULL AND noticeMails.toldUntil < excluded.tellsUntil`,
    JSON.stringify(urgentTypes),
    unixNow() - maxPushDelay,
    JSON.stringify(usersActiveSince(db, unixNow() - activeSeconds)),
  )

const findRecipient = (db: Database, conditionSql: string, ...values: number[]) =>
  db.get<Recipient>(
    `SELECT noticeMails.*, homequorlID, users.name, email, mainColor AS color, isNew,
       EXISTS (SELECT 1 FROM users AS other
         WHERE other.email = users.email COLLATE NOCASE AND other.ID != users.ID) AS isShared
     FROM noticeMails JOIN users ON users.ID = userID JOIN quorls ON quorls.ID = homequorlID
     WHERE ${conditionSql} LIMIT 1`,
    ...values,
  )

/** Whether the user can get emails: only with an email address, and after completing the first steps in the app. */
const canGetEmails = ({ email, isNew }: Recipient) => Boolean(email) && !isNew

/** Returns the session with which the recipient reads their emails: outside of the hotel, on an unknown device. */
const sessionFor = ({ userID, homequorlID }: Recipient): Session => ({
  hash: '',
  userID,
  homequorlID,
  deviceID: '',
  address: unknownAddress,
  lastUse: unixNow(),
})

/** Returns the URL of a screen of the app. */
const linkTo = (app: FastifyInstance, path: string) => `${publicBaseUrl(app)}#!${path}`

/** Sends a user's unread notifications by email, and stores that they need no other one. */
async function sendNotifications(app: FastifyInstance, recipient: Recipient) {
  const { db } = app
  const { userID, toldUntil } = recipient
  const mailedUntil = readMailedUntil(db)
  const until = recipient.tellsUntil ?? mailedUntil
  if (canGetEmails(recipient)) await mailNotifications(app, recipient, until)

  // If an earlier attempt has failed, `until` is older than what was queued since: that stays queued for the next
  // email.
  const isWaiting = Number(until < mailedUntil)
  db.update('noticeMails', userID, { toldUntil: Math.max(toldUntil, until), tellsUntil: null, isWaiting }, 'userID')
}

/**
 * Sends an email about the unread notifications up to the ID `until`, if there are any. If the server is killed before
 * the result is stored, it creates the same email again, and the outbox recognises it by its key.
 */
async function mailNotifications(app: FastifyInstance, recipient: Recipient, until: number) {
  const { db } = app
  const { userID, toldUntil } = recipient
  const range = { from: toldUntil, until, since: unixNow() - maxAgeSeconds, withPushed: false }
  // Users with a daily summary get all others in the summary.
  const onlyUrgent = recipient.nextSummary !== null
  const items = await unreadItems(app, recipient, { ...range, onlyUrgent })
  const mail = createMail(app, recipient, [{ items }])
  if (!mail) return

  db.update('noticeMails', userID, { tellsUntil: until }, 'userID')
  await app.sendMail(mail, `notices-${userID}-${until}`)
  db.update('noticeMails', userID, { mailTime: unixNow() }, 'userID')
}

/** Sends the daily summary, and schedules the next one. */
async function sendSummary(app: FastifyInstance, recipient: Recipient) {
  const { userID } = recipient
  const summaryTime = recipient.nextSummary ?? 0
  // Skip the summary if it would be too late, because the server was down or had no mail server.
  const isInTime = summaryTime > unixNow() - maxSummaryDelay
  if (canGetEmails(recipient) && isInTime) {
    const mail = await createSummary(app, recipient, summaryTime)
    if (mail) await app.sendMail(mail, `summary-${userID}-${summaryTime}`)
  }
  scheduleSummary(app.db, userID)
}

/** Returns the summary of a day, or undefined if there is nothing to read or to do. */
async function createSummary(app: FastifyInstance, recipient: Recipient, summaryTime: number) {
  const { db } = app
  const session = sessionFor(recipient)
  const texts = textsFor(db, recipient.userID)
  const { t } = texts
  // The previous summary contained everything until its scheduled time, even if it was sent late.
  const sinceLast = { from: 0, until: Number.MAX_SAFE_INTEGER, since: summaryTime - secondsPerDay, withPushed: true }
  const notifications = await unreadItems(app, recipient, sinceLast)
  const parts: MailPart[] = [{ heading: t('Notifications', 'header'), items: notifications }]

  const { findReadable } = entryReader(db, session)
  // Only include details that notifications may show, since other people may see the email.
  if (!blockingStep(db, recipient.userID)) {
    const context = {
      app,
      session,
      texts,
      findReadable,
      listedEntries: new Set(notifications.map(({ place }) => place)),
    }
    const unread = await entryItems(context, kind => kind.unread?.(db, session))
    const due = await entryItems(context, kind => kind.due?.(db, session, summaryTime + secondsPerDay))
    parts.push({ heading: t('Not read yet', 'activity'), items: unread })
    parts.push({ heading: t('To do today', 'activity'), items: due })
  }
  return createMail(app, recipient, parts)
}

interface SummaryContext {
  app: FastifyInstance
  session: Session
  texts: Texts
  /** Returns the entry if the user may read it. */
  findReadable(entryRef: EntryRef): Entry | undefined
  /** Entries that the summary shows already, because of a notification: "post 12 0". */
  listedEntries: Set<string>
}

/** Returns the entries that `list` finds, without those that the summary shows already. */
async function entryItems(
  { app, session, texts, findReadable, listedEntries }: SummaryContext,
  list: (kind: EntryKind) => EmailItem[] | undefined,
): Promise<Item[]> {
  await yieldToEventLoop()
  const items: Item[] = []
  for (const kind of entryKinds()) {
    for (const { ID, dayID, title, path } of list(kind) ?? []) {
      if (listedEntries.has(`${kind.name} ${ID} ${dayID}`)) continue
      const entry = findReadable({ kind: kind.name, ID, dayID })
      if (!entry) continue
      const text = placeAndTime(entry, timeText(app.db, texts, entry, session))
      items.push({ title, text, link: linkTo(app, path) })
    }
  }
  return items
}

/** Returns the unread notifications in this range, one for each entry. `place` identifies the entry: "post 12 0". */
async function unreadItems(
  app: FastifyInstance,
  recipient: Recipient,
  { onlyUrgent = false, ...range }: NotificationRange & { onlyUrgent?: boolean },
) {
  const { db } = app
  const session = sessionFor(recipient)
  const { off: disabledKinds } = readEmailOptions(db, recipient.userID)
  const items: (Item & { place: string })[] = []
  for (const { ID, isUrgent, place } of unreadEntries(db, recipient.userID, range)) {
    if (items.length === maxItems) break
    // Let the server handle other requests between two notifications.
    await setImmediate()
    if (onlyUrgent && !isUrgent) continue
    const message = externalMessage(db, session, ID)
    if (!message || disabledKinds.includes(notificationKindOf(message.entry) ?? '')) continue

    const { title, text, record } = message
    // Notifications without details all look the same, so list only one of them.
    if (!record && items.some(item => item.title === title && item.text === text)) continue
    const picture = record?.userPic ? pictureUrl(app, record.userPic) : undefined
    items.push({ place, title, text, link: linkTo(app, `/fwd/${ID}`), picture })
  }
  return items
}

/** Guests' profile pictures have complete URLs already, on the servers of their messenger. */
const pictureUrl = (app: FastifyInstance, userPic: string): string =>
  userPic.startsWith('https:') ? userPic : publicBaseUrl(app) + userPic.replace(/^\//, '')

/** Returns the email, or undefined if it would be empty. */
function createMail(app: FastifyInstance, recipient: Recipient, parts: MailPart[]): Mail | undefined {
  const filledParts = parts.filter(({ items }) => items.length)
  if (!filledParts.length) return undefined

  const { db } = app
  const texts = textsFor(db, recipient.userID)
  const generalText = texts.t('There’s something new for you.', 'activity')
  const content = {
    to: recipient.email!,
    color: recipient.color,
    settings: linkTo(app, '/settings/emailSettings'),
    isPlain: !readEmailOptions(db, recipient.userID).htmlFormat,
  }
  if (recipient.isShared) {
    // Others read the emails at this address, too. So only say for whom something is new.
    const item = { title: recipient.name, text: generalText, link: linkTo(app, '/notifications') }
    return composeMail({ ...content, subject: generalText, parts: [{ items: [item] }] }, texts)
  }
  const items = filledParts.flatMap(part => part.items)
  const subject = items.length === 1 ? items[0]!.title : generalText
  return composeMail({ ...content, subject, parts: filledParts }, texts)
}
