import type { PushPayload } from '../../../api/entries/notifications.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { outsideWords } from '../outsideWords.ts'
import { readPushOptions, wantsPush } from './options.ts'

/** What a phone is told of a notification; nothing when its person may not read it, or doesn't want to hear of it now. */
export function messageOf(
  db: Database,
  session: Session,
  notificationID: number,
  badgeOf: (session: Session) => number,
): PushPayload | undefined {
  const words = outsideWords(db, session, notificationID)
  if (!words) return undefined
  const { entry, title, text, record } = words
  const options = readPushOptions(db, session.userID)
  const home = db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', session.homequorlID)!
  if (!wantsPush(options, entry, localTime(unixNow(), home.timezone))) return undefined
  return {
    actionID: notificationID,
    tag: `${entry.kind} ${entry.ID} ${entry.dayID}`,
    silent: !options.sound,
    ...(options.iconCounter && { badge: badgeOf(session) }),
    ...(record && { itemType: record.itemType, itemID: record.itemID, info: record.info, quorlID: record.quorlID }),
    title,
    text,
  }
}
