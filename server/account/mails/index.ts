import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import type { Session } from '../../core/accounts/sessions.ts'
import { yieldToEventLoop } from '../../core/concurrency/yieldToEventLoop.ts'
import type { Mail } from '../../core/sending/mail.ts'
import { blockingStep } from '../../core/org/access.ts'
import { publicBaseUrl } from '../../core/requests/address.ts'
import { isMailServerUnreachable } from '../../core/sending/outbox.ts'
import { textsFor } from '../../core/texts.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { secondsPerDay, secondsPerHour, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { urgentTypes } from '../../entries/notifications/actionTypes.ts'
import { entryKinds } from '../../entries/entryKinds.ts'
import { placeAndTime, timeText } from '../../entries/notifications/entryTime.ts'
import { usersActiveSince } from '../../entries/notifications/notificationRoutes.ts'
import { unreadEntries, type NotificationRange } from '../../entries/notifications/unreadNotifications.ts'
import { entryReader } from '../../entries/requireEntry.ts'
import { scheduleSummary, readEmailOptions } from '../emailOptions.ts'
import { unknownAddress, externalMessage } from '../externalMessage.ts'
import { notificationKindOf, readPushOptions } from '../push/options.ts'
import { composeMail, type Item } from './composeMail.ts'

/**
 * How long a notification must be unread before it is sent by email, and the minimum time between two emails to one
 * user.
 */
const delaySeconds = 15 * secondsPerMinute
/** A user counts as active if their app has polled the server within this time. */
const activeSeconds = 3 * secondsPerMinute
/** Maximum age of the notifications in an email. */
const maxAgeSeconds = 3 * secondsPerDay
/** Maximum delay of a daily summary. After that it is skipped. */
const maxSummaryDelay = 3 * secondsPerHour
/** Maximum number of entries in an email. */
const maxItems = 30
/** Number of notifications that are processed at a time, which takes a few milliseconds. */
const batchSize = 2000

interface Reader {
  userID: number
  toldUntil: number
  tellsUntil: number | null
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
 * Users with push messages get only the summary. Between two emails are at least 15 minutes, except for urgent ones.
 *
 * Stored markers prevent that a restart or an error loses or repeats notifications. The first one is for all users:
 *
 *   mailedUntil   notifications up to this ID are older than 15 minutes, and were queued if unread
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
  const { db } = app
  let isClosing = false
  let currentRun: Promise<void> | undefined

  /** Queues notifications that are old enough for the next email to their user. Returns true if there were any. */
  function queueNotifications(): boolean {
    const mailedUntil = db.get<{ notificationID: number }>('SELECT notificationID FROM mailedUntil')!.notificationID
    const batchEnd = Math.min(mailedUntil + batchSize, findLastDueID(mailedUntil))
    if (batchEnd <= mailedUntil) return false

    db.transaction(() => {
      // The user's next email starts after `toldUntil`. If one is waiting already, keep its start. Otherwise it starts
      // with the first of these notifications, or after the last email if that contained some of them.
      db.run(
        `INSERT INTO noticeMails (userID, toldUntil, isWaiting)
         SELECT userID, min(ID) - 1, 1 FROM notifications WHERE ID > ? AND ID <= ? AND isOpen = 1 GROUP BY userID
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
  function findLastDueID(mailedUntil: number): number {
    const firstRecent = db.get<{ ID: number }>(
      'SELECT ID FROM notifications WHERE ID > ? AND timestamp > ? ORDER BY ID LIMIT 1',
      mailedUntil,
      unixNow() - delaySeconds,
    )
    const newestID = db.get<{ ID: number | null }>('SELECT max(ID) AS ID FROM notifications')!.ID ?? 0
    return firstRecent ? firstRecent.ID - 1 : newestID
  }

  /**
   * Queues notifications for a certain time, such as reminders, to be sent immediately, together with all others that
   * are unread. Users who are using the app are left out. The plus keeps SQLite from reading all notifications that
   * were ever unread.
   */
  const queueUrgent = () =>
    db.run(
      `INSERT INTO noticeMails (userID, toldUntil, tellsUntil, isWaiting)
       SELECT userID, notificationID, max(ID), 1 FROM mailedUntil CROSS JOIN notifications ON ID > notificationID
       WHERE +isOpen = 1 AND action IN (SELECT value FROM json_each(?))
         AND userID NOT IN (SELECT value FROM json_each(?)) GROUP BY userID
       ON CONFLICT DO UPDATE SET tellsUntil = excluded.tellsUntil, isWaiting = 1, mailTime = 0
         WHERE noticeMails.tellsUntil IS NULL AND noticeMails.toldUntil < excluded.tellsUntil`,
      JSON.stringify(urgentTypes),
      JSON.stringify(usersActiveSince(db, unixNow() - activeSeconds)),
    )

  /** Whether the user can get emails: only with an email address, and after completing the first steps in the app. */
  const canGetEmails = ({ email, isNew }: Reader) => Boolean(email) && !isNew

  const findReader = (condition: string, ...values: number[]) =>
    db.get<Reader>(
      `SELECT noticeMails.*, homequorlID, users.name, email, mainColor AS color, isNew,
         EXISTS (SELECT 1 FROM users AS other
           WHERE other.email = users.email COLLATE NOCASE AND other.ID != users.ID) AS isShared
       FROM noticeMails JOIN users ON users.ID = userID JOIN quorls ON quorls.ID = homequorlID
       WHERE ${condition} LIMIT 1`,
      ...values,
    )

  const sessionFor = ({ userID, homequorlID }: Reader): Session => ({
    hash: '',
    userID,
    homequorlID,
    deviceID: '',
    address: unknownAddress,
    lastUse: unixNow(),
  })

  /** Whether the user gets push messages. If so, they have been notified already. */
  const hasPushMessages = ({ userID }: Reader) =>
    readPushOptions(db, userID).switch &&
    !!db.get('SELECT 1 FROM sessions JOIN pushClients ON session = hash WHERE userID = ? LIMIT 1', userID)

  const address = (path: string) => `${publicBaseUrl(app)}#!${path}`

  /** Returns the unread notifications in this range, one for each entry. */
  async function unreadItems(reader: Reader, range: NotificationRange, isWanted: (isUrgent: boolean) => boolean) {
    const session = sessionFor(reader)
    const { off } = readEmailOptions(db, reader.userID)
    const items: (Item & { place: string })[] = []
    for (const { ID, isUrgent, place } of unreadEntries(db, reader.userID, range)) {
      if (items.length === maxItems) break
      // Let the server handle other requests between two notifications.
      await setImmediate()
      const message = isWanted(isUrgent) ? externalMessage(db, session, ID) : undefined
      if (!message || off.includes(notificationKindOf(message.entry) ?? '')) continue
      const { title, text, record } = message
      // Notifications without details all look the same, so list only one of them.
      if (!record && items.some(item => item.title === title && item.text === text)) continue
      // Guests' profile pictures have complete URLs, on the servers of their messenger.
      const picture = record?.userPic && record.userPic.replace(/^(?!https:)\/?/, publicBaseUrl(app))
      items.push({ place, title, text, link: address(`/fwd/${ID}`), ...(picture && { picture }) })
    }
    return items
  }

  function createMail(reader: Reader, parts: { heading?: string; items: Item[] }[]): Mail | undefined {
    const filled = parts.filter(({ items }) => items.length)
    if (!filled.length) return undefined
    const texts = textsFor(db, reader.userID)
    const generalText = texts.t('Something is new for you.', 'activity')
    const items = filled.flatMap(part => part.items)
    const subject = items.length === 1 ? items[0]!.title : generalText
    const shown = reader.isShared
      ? [{ items: [{ title: reader.name, text: generalText, link: address('/notifications') }] }]
      : filled
    return composeMail(
      {
        to: reader.email!,
        subject: reader.isShared ? generalText : subject,
        parts: shown,
        color: reader.color,
        settings: address('/settings/emailSettings'),
      },
      texts,
      !readEmailOptions(db, reader.userID).htmlFormat,
    )
  }

  /**
   * Sends a user's unread notifications by email. If the server is killed before the result is stored, it creates the
   * same email again, and the outbox recognises it by its key.
   */
  async function sendNotifications(reader: Reader) {
    const { userID, toldUntil } = reader
    const collected = db.get<{ ID: number }>('SELECT notificationID AS ID FROM mailedUntil')!.ID
    const until = reader.tellsUntil ?? collected
    if (canGetEmails(reader) && !hasPushMessages(reader)) {
      const range = { from: toldUntil, until, since: unixNow() - maxAgeSeconds }
      const items = await unreadItems(reader, range, isUrgent => isUrgent || reader.nextSummary === null)
      const mail = createMail(reader, [{ items }])
      if (mail) {
        db.update('noticeMails', userID, { tellsUntil: until }, 'userID')
        await app.sendMail(mail, `notices-${userID}-${until}`)
        db.update('noticeMails', userID, { mailTime: unixNow() }, 'userID')
      }
    }
    // If an earlier attempt has failed, `until` is older than what was queued since: that stays queued for the next
    // email.
    db.update(
      'noticeMails',
      userID,
      { toldUntil: Math.max(toldUntil, until), tellsUntil: null, isWaiting: Number(until < collected) },
      'userID',
    )
  }

  async function sendSummary(reader: Reader) {
    const { userID } = reader
    const nextSummary = reader.nextSummary ?? 0
    // Skip the summary if it would be too late, because the server was down or had no mail server.
    if (canGetEmails(reader) && nextSummary > unixNow() - maxSummaryDelay) {
      const session = sessionFor(reader)
      const texts = textsFor(db, userID)
      const { t } = texts
      // The previous summary contained everything until its scheduled time, even if it was sent late.
      const sinceLast = { from: 0, until: Number.MAX_SAFE_INTEGER, since: nextSummary - secondsPerDay }
      const notices = await unreadItems(reader, sinceLast, () => true)
      const listed = new Set(notices.map(({ place }) => place))
      // Only include details that notifications may show, since other people may see the email.
      const { find } = entryReader(db, session)
      const mayShowDetails = !blockingStep(db, userID)
      const itemsOf = async (what: 'unread' | 'due') => {
        await yieldToEventLoop()
        return entryKinds().flatMap(({ name, [what]: list }) =>
          ((mayShowDetails && list?.(db, session, nextSummary + secondsPerDay)) || []).flatMap(
            ({ ID, dayID, title, path }): Item[] => {
              const entry = listed.has(`${name} ${ID} ${dayID}`) ? undefined : find({ kind: name, ID, dayID })
              if (!entry) return []
              return [{ title, text: placeAndTime(entry, timeText(db, texts, entry, session)), link: address(path) }]
            },
          ),
        )
      }
      const mail = createMail(reader, [
        { heading: t('Notifications', 'header'), items: notices },
        { heading: t('Not read yet', 'activity'), items: await itemsOf('unread') },
        { heading: t('To do today', 'activity'), items: await itemsOf('due') },
      ])
      if (mail) await app.sendMail(mail, `summary-${userID}-${nextSummary}`)
    }
    scheduleSummary(db, userID)
  }

  /** If an email can't be written, it is retried later, and the others are sent. */
  async function sendOrRetry(mail: (reader: Reader) => Promise<void>, reader: Reader) {
    await mail(reader).catch((err: unknown) => {
      if (isClosing) return
      app.log.error({ err }, 'Sending an email about notifications failed')
      const later = unixNow() + delaySeconds
      const nextSummary = reader.nextSummary === null ? null : Math.max(reader.nextSummary, later)
      db.update('noticeMails', reader.userID, { mailTime: unixNow(), nextSummary }, 'userID')
    })
    // Without this, the loop would block the server: thousands of users may be due at the same time, and most of them
    // get no email.
    await yieldToEventLoop()
  }

  async function sendAllNotifications() {
    queueUrgent()
    const isDue = unixNow() - delaySeconds
    for (let next; !isClosing && (next = findReader('isWaiting = 1 AND mailTime <= ?', isDue));)
      await sendOrRetry(sendNotifications, next)
  }

  async function sendAll() {
    while (!isClosing && queueNotifications()) await setImmediate()
    // While the mail server is unavailable, don't write emails: more notifications may arrive, and users may read some
    // of them. Later, one email covers the rest.
    if (!isClosing && !isMailServerUnreachable(db)) await sendAllNotifications()
    for (let next; !isClosing && (next = findReader('nextSummary <= ?', unixNow()));)
      await sendOrRetry(sendSummary, next)
  }

  if (!app.settings.smtpUrl) return
  app.addHook('preClose', async () => void (isClosing = true))
  everyMinute(app, 'Sending notifications by email', () => {
    currentRun ??= sendAll()
      .catch((err: unknown) => void (isClosing || app.log.error({ err }, 'Sending notifications by email failed')))
      .finally(() => (currentRun = undefined))
  })
}
