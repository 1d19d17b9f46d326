import type { NotificationRecord } from '../../api/entries/notifications.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/house/directory.ts'
import { stepInTheWay } from '../core/house/access.ts'
import { textsFor } from '../core/texts.ts'
import type { Entry } from '../entries/entry.ts'
import { findEntry } from '../entries/entryKinds.ts'
import { notificationOf } from '../entries/notifications/openNotices.ts'

/** Whoever reads it can be anywhere. */
export const anywhere = '0.0.0.0'

export interface OutsideWords {
  entry: Entry
  title: string
  text: string
  /** Absent where nothing may be said of what has happened. */
  record?: NotificationRecord
}

/**
 * What a notification says outside of the app; nothing to who may not read it. Nobody knows where that is. So what a quorl
 * shows only inside its own networks comes without words, as does everything while a required step stands between the
 * person and the content.
 */
export function outsideWords(db: Database, session: Session, notificationID: number): OutsideWords | undefined {
  const { userID } = session
  const notification = notificationOf(db, session, notificationID)
  const entry = notification && findEntry(db, notification.place)
  if (!entry?.mayRead(userID)) return undefined
  const { open, elsewhere } = visibleQuorls(db, session)
  if (![...open, ...elsewhere].includes(entry.quorlID)) return undefined
  const { record, text } = notification!
  const texts = textsFor(db, userID)
  const quorl = db.get<{ name: string }>('SELECT name FROM quorls WHERE ID = ?', entry.quorlID)!
  if (!record || stepInTheWay(db, userID)) {
    return { entry, title: quorl.name, text: texts.t('Something is new for you.', 'activity') }
  }
  const isOneOfSeveral = open.length + elsewhere.length > 1
  const said = [isOneOfSeveral && quorl.name, texts.labelled(record.headline, text)].filter(Boolean).join(' · ')
  // A moment may be pictures alone.
  return { entry, title: record.itemTitle || quorl.name, text: said, record }
}
