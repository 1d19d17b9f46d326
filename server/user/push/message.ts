import type { PushPayload } from '../../../api/notifications.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/house/directory.ts'
import { stepInTheWay } from '../../core/requests/access.ts'
import { textsFor } from '../../core/texts.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { findEntry } from '../../entries/entryKinds.ts'
import { countOpen, notificationOf } from '../../entries/notifications.ts'
import { readPushOptions, wantsPush } from './options.ts'

/**
 * What a phone is told of a notification; nothing when its person may not read it, or doesn't want to hear of it now.
 * Nobody knows where the phone is. So what a quorl shows only inside its own networks comes without words, as does
 * everything while a required step stands between the person and the content.
 */
export function messageOf(db: Database, session: Session, notificationID: number): PushPayload | undefined {
  const { userID } = session
  const notification = notificationOf(db, session, notificationID)
  const entry = notification && findEntry(db, notification.place)
  if (!entry?.mayRead(userID)) return undefined
  const { open, elsewhere } = visibleQuorls(db, session)
  if (![...open, ...elsewhere].includes(entry.quorlID)) return undefined
  const options = readPushOptions(db, userID)
  const home = db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', session.homequorlID)!
  if (!wantsPush(options, entry, localTime(unixNow(), home.timezone))) return undefined

  const frame = {
    actionID: notificationID,
    tag: `${entry.kind} ${entry.ID} ${entry.dayID}`,
    silent: !options.sound,
    ...(options.iconCounter && { badge: countOpen(db, session) }),
  }
  const { record, text } = notification!
  const quorl = db.get<{ name: string }>('SELECT name FROM quorls WHERE ID = ?', entry.quorlID)!
  if (!record || stepInTheWay(db, userID)) {
    return { ...frame, title: quorl.name, text: textsFor(db, userID).t('Something is new for you.', 'activity') }
  }
  const isOneOfSeveral = open.length + elsewhere.length > 1
  const { itemType, itemID, info, quorlID, itemTitle, headline } = record
  return {
    ...frame,
    itemType,
    itemID,
    info,
    quorlID,
    title: itemTitle,
    text: [isOneOfSeveral && quorl.name, textsFor(db, userID).labelled(headline, text)].filter(Boolean).join(' · '),
  }
}
