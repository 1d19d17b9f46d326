import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import type { Session } from '../../core/accounts/sessions.ts'
import { nextTurn } from '../../core/aside/nextTurn.ts'
import type { Mail } from '../../core/sending/mail.ts'
import { stepInTheWay } from '../../core/house/access.ts'
import { publicAddress } from '../../core/requests/address.ts'
import { isCutOff } from '../../core/sending/outbox.ts'
import { textsFor } from '../../core/texts.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { day, hour, minute, unixNow } from '../../core/time/time.ts'
import { ofMoments } from '../../entries/telling/actions.ts'
import { entryKinds } from '../../entries/entryKinds.ts'
import { placeAndTime, timeText } from '../../entries/notifications/moment.ts'
import { hasLookedSince } from '../../entries/notifications/notifications.ts'
import { openPlaces, type Between } from '../../entries/notifications/openNotices.ts'
import { entryReader } from '../../entries/openEntry.ts'
import { planSummary, readEmailOptions } from '../emailOptions.ts'
import { anywhere, outsideWords } from '../outsideWords.ts'
import { noticeKindOf, readPushOptions } from '../push/options.ts'
import { composed, type Item } from './letter.ts'

/** So long people have to see something in the app before a mail tells them, and so far their mails are apart. */
const patience = 15 * minute
/** Whose app has asked within this time has it before her. */
const isThere = 3 * minute
/** So long a notice is still of use. */
const longest = 3 * day
/** So late a summary is still of use. */
const latest = 3 * hour
/** So many entries a mail names. */
const mostItems = 30
/** So many notifications are looked through within a few milliseconds. */
const atOnce = 2000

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
  /** Others read the mails at this address, too. */
  isShared: 0 | 1
}

/** Tells people by e-mail what they haven't seen in the app, and once a day those who want it all that is new. */
export function noticeMails(app: FastifyInstance) {
  const { db } = app
  let isOver = false
  let round: Promise<void> | undefined

  /** Notifications that are old enough by now wait for the next mail of their people. Tells whether there were any. */
  function collect(): boolean {
    const from = db.get<{ notificationID: number }>('SELECT notificationID FROM mailedUntil')!.notificationID
    const young = db.get<{ ID: number }>(
      'SELECT ID FROM notifications WHERE ID > ? AND timestamp > ? ORDER BY ID LIMIT 1',
      from,
      unixNow() - patience,
    )
    const newest = db.get<{ ID: number | null }>('SELECT max(ID) AS ID FROM notifications')!.ID ?? 0
    const until = Math.min(from + atOnce, young ? young.ID - 1 : newest)
    if (until <= from) return false
    db.transaction(() => {
      db.run(
        `INSERT INTO noticeMails (userID, toldUntil, isWaiting)
         SELECT userID, min(ID) - 1, 1 FROM notifications WHERE ID > ? AND ID <= ? AND isOpen = 1 GROUP BY userID
         ON CONFLICT DO UPDATE
           SET toldUntil = iif(isWaiting, toldUntil, max(toldUntil, excluded.toldUntil)), isWaiting = 1`,
        from,
        until,
      )
      db.run('UPDATE mailedUntil SET notificationID = ?', until)
    })
    return true
  }

  /**
   * What somebody has chosen a time for goes at once, with all that she hasn't seen yet, unless the app tells her. The plus
   * keeps SQLite from looking at all that ever was open.
   */
  const hurry = () =>
    db.run(
      `INSERT INTO noticeMails (userID, toldUntil, tellsUntil, isWaiting)
       SELECT userID, notificationID, max(ID), 1 FROM mailedUntil CROSS JOIN notifications ON ID > notificationID
       WHERE +isOpen = 1 AND action IN (SELECT value FROM json_each(?))
         AND userID NOT IN (SELECT value FROM json_each(?)) GROUP BY userID
       ON CONFLICT DO UPDATE SET tellsUntil = excluded.tellsUntil, isWaiting = 1, mailTime = 0
         WHERE noticeMails.tellsUntil IS NULL AND noticeMails.toldUntil < excluded.tellsUntil`,
      JSON.stringify(ofMoments),
      JSON.stringify(hasLookedSince(db, unixNow() - isThere)),
    )

  /** Nobody is written to before she has begun, nor without an address. */
  const isReached = ({ email, isNew }: Reader) => Boolean(email) && !isNew

  const readerWhere = (condition: string, ...values: number[]) =>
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
    address: anywhere,
    lastUse: unixNow(),
  })

  /** Her phone has told her already. */
  const hasPhone = ({ userID }: Reader) =>
    readPushOptions(db, userID).switch &&
    !!db.get('SELECT 1 FROM sessions JOIN pushClients ON session = hash WHERE userID = ? LIMIT 1', userID)

  const address = (path: string) => `${publicAddress(app)}#!${path}`

  /** What of her open notices lies there, the newest of each entry. */
  async function noticesFor(reader: Reader, between: Between, isWanted: (isPressing: boolean) => boolean) {
    const session = sessionFor(reader)
    const { off } = readEmailOptions(db, reader.userID)
    const items: (Item & { place: string })[] = []
    for (const { ID, isPressing, place } of openPlaces(db, reader.userID, between)) {
      if (items.length === mostItems) break
      // In between, others have their answers.
      await setImmediate()
      const words = isWanted(isPressing) ? outsideWords(db, session, ID) : undefined
      if (!words || off.includes(noticeKindOf(words.entry) ?? '')) continue
      const { title, text, record } = words
      // Of what comes without words, one line tells all.
      if (!record && items.some(item => item.title === title && item.text === text)) continue
      // A guest's lies on the servers of her messenger.
      const picture = record?.userPic && record.userPic.replace(/^(?!https:)\/?/, publicAddress(app))
      items.push({ place, title, text, link: address(`/fwd/${ID}`), ...(picture && { picture }) })
    }
    return items
  }

  function letterFor(reader: Reader, parts: { heading?: string; items: Item[] }[]): Mail | undefined {
    const filled = parts.filter(({ items }) => items.length)
    if (!filled.length) return undefined
    const texts = textsFor(db, reader.userID)
    const something = texts.t('Something is new for you.', 'activity')
    const items = filled.flatMap(part => part.items)
    const subject = items.length === 1 ? items[0]!.title : something
    const shown = reader.isShared
      ? [{ items: [{ title: reader.name, text: something, link: address('/notifications') }] }]
      : filled
    return composed(
      {
        to: reader.email!,
        subject: reader.isShared ? something : subject,
        parts: shown,
        color: reader.color,
        settings: address('/settings/emailSettings'),
      },
      texts,
      !readEmailOptions(db, reader.userID).htmlFormat,
    )
  }

  /** Should the server be killed before this is noted, the next one writes the same mail, and the outbox knows it. */
  async function mailNotices(reader: Reader) {
    const { userID, toldUntil } = reader
    const collected = db.get<{ ID: number }>('SELECT notificationID AS ID FROM mailedUntil')!.ID
    const until = reader.tellsUntil ?? collected
    if (isReached(reader) && !hasPhone(reader)) {
      const between = { from: toldUntil, until, since: unixNow() - longest }
      const items = await noticesFor(reader, between, isPressing => isPressing || reader.nextSummary === null)
      const mail = letterFor(reader, [{ items }])
      if (mail) {
        db.update('noticeMails', userID, { tellsUntil: until }, 'userID')
        await app.sendMail(mail, `notices-${userID}-${until}`)
        db.update('noticeMails', userID, { mailTime: unixNow() }, 'userID')
      }
    }
    // Of what went at once, the rest comes by later.
    db.update(
      'noticeMails',
      userID,
      { toldUntil: Math.max(toldUntil, until), tellsUntil: null, isWaiting: Number(until < collected) },
      'userID',
    )
  }

  async function mailSummary(reader: Reader) {
    const { userID } = reader
    const nextSummary = reader.nextSummary ?? 0
    // One that was wished for before there was a mail server, or that a server slept through, waits for the next day.
    if (isReached(reader) && nextSummary > unixNow() - latest) {
      const session = sessionFor(reader)
      const texts = textsFor(db, userID)
      const { t } = texts
      // The last one told what came until its hour, however late this one is.
      const sinceLast = { from: 0, until: Number.MAX_SAFE_INTEGER, since: nextSummary - day }
      const notices = await noticesFor(reader, sinceLast, () => true)
      const known = new Set(notices.map(({ place }) => place))
      // No more than notices say to somebody who may be anywhere.
      const { find } = entryReader(db, session)
      const mayBeNamed = !stepInTheWay(db, userID)
      const named = async (what: 'unread' | 'due') => {
        await nextTurn()
        return entryKinds().flatMap(({ name, [what]: list }) =>
          ((mayBeNamed && list?.(db, session, nextSummary + day)) || []).flatMap(
            ({ ID, dayID, title, path }): Item[] => {
              const entry = known.has(`${name} ${ID} ${dayID}`) ? undefined : find({ kind: name, ID, dayID })
              if (!entry) return []
              return [{ title, text: placeAndTime(entry, timeText(db, texts, entry, session)), link: address(path) }]
            },
          ),
        )
      }
      const mail = letterFor(reader, [
        { heading: t('Notifications', 'header'), items: notices },
        { heading: t('Not read yet', 'activity'), items: await named('unread') },
        { heading: t('To do today', 'activity'), items: await named('due') },
      ])
      if (mail) await app.sendMail(mail, `summary-${userID}-${nextSummary}`)
    }
    planSummary(db, userID)
  }

  /** What can't be written now is tried again later, and holds up nobody else. */
  async function write(mail: (reader: Reader) => Promise<void>, reader: Reader) {
    await mail(reader).catch((err: unknown) => {
      if (isOver) return
      app.log.error({ err }, 'Telling somebody by e-mail failed')
      const later = unixNow() + patience
      const nextSummary = reader.nextSummary === null ? null : Math.max(reader.nextSummary, later)
      db.update('noticeMails', reader.userID, { mailTime: unixNow(), nextSummary }, 'userID')
    })
    // Of most there is nothing to tell, and thousands may be due at the same hour.
    await nextTurn()
  }

  async function mailAllNotices() {
    hurry()
    const isDue = unixNow() - patience
    for (let next; !isOver && (next = readerWhere('isWaiting = 1 AND mailTime <= ?', isDue));)
      await write(mailNotices, next)
  }

  async function sendAll() {
    while (!isOver && collect()) await setImmediate()
    // While the mail server is away more may come, and people may look: later one mail tells what is left.
    if (!isOver && !isCutOff(db)) await mailAllNotices()
    for (let next; !isOver && (next = readerWhere('nextSummary <= ?', unixNow()));) await write(mailSummary, next)
  }

  if (!app.settings.smtpUrl) return
  app.addHook('preClose', async () => void (isOver = true))
  everyMinute(app, 'Mailing what is new', () => {
    round ??= sendAll()
      .catch((err: unknown) => void (isOver || app.log.error({ err }, 'Mailing what is new failed')))
      .finally(() => (round = undefined))
  })
}
