import type { NotificationRecord } from '../../api/entries/notifications.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { blockingStep } from '../core/org/access.ts'
import { textsFor } from '../core/texts.ts'
import type { Entry } from '../entries/entry.ts'
import { findEntry } from '../entries/entryKinds.ts'
import { findNotification } from '../entries/notifications/unreadNotifications.ts'

/** Placeholder for the reader's IP address, for messages that may be read anywhere. It is in no hotel's own network. */
export const unknownAddress = '0.0.0.0'

export interface ExternalMessage {
  entry: Entry
  title: string
  text: string
  /** Missing if the message may not say what has happened. */
  record?: NotificationRecord
}

/**
 * Returns the text of a notification for emails and push messages, or undefined if the user may not read it. These
 * messages may be read anywhere, so they only name a hotel that is restricted to its own networks. The same applies to
 * all hotels while the user has to complete a required step.
 */
export function externalMessage(db: Database, session: Session, notificationID: number): ExternalMessage | undefined {
  const { userID } = session
  const notification = findNotification(db, session, notificationID)
  if (!notification) return undefined
  const entry = findEntry(db, notification.entryRef)
  if (!entry?.mayRead(userID)) return undefined
  // `elsewhere`: hotels that are restricted to their own networks. There, the notification has no record.
  const { accessibleIDs, elsewhere } = visibleQuorls(db, session)
  const quorlIDs = [...accessibleIDs, ...elsewhere]
  if (!quorlIDs.includes(entry.quorlID)) return undefined

  const { record, text } = notification
  const texts = textsFor(db, userID)
  const quorl = db.get<{ name: string }>('SELECT name FROM quorls WHERE ID = ?', entry.quorlID)!
  if (!record || blockingStep(db, userID)) {
    return { entry, title: quorl.name, text: texts.t('There’s something new for you.', 'activity') }
  }
  const quorlName = quorlIDs.length > 1 ? quorl.name : ''
  const details = [quorlName, texts.labelled(record.headline, text)].filter(Boolean).join(' · ')
  // A moment may consist of pictures alone. Then the name of the hotel is its title.
  return { entry, title: record.itemTitle || quorl.name, text: details, record }
}
