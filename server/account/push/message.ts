import type { PushPayload } from '../../../api/entries/notifications.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { externalMessage } from '../externalMessage.ts'
import { readPushOptions, wantsPush } from './options.ts'

/** Returns the push message for a notification, or undefined if the user may not read it, or wants no message now. */
export function pushMessageOf(
  db: Database,
  session: Session,
  notificationID: number,
  badgeOf: (session: Session) => number,
): PushPayload | undefined {
  const message = externalMessage(db, session, notificationID)
  if (!message) return undefined
  const { entry, title, text, record } = message
  const options = readPushOptions(db, session.userID)
  const home = db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', session.homequorlID)!
  if (!wantsPush(options, entry, localTime(unixNow(), home.timezone))) return undefined
  // The message is sent as JSON, which leaves out fields that are undefined.
  return {
    actionID: notificationID,
    tag: `${entry.kind} ${entry.ID} ${entry.dayID}`,
    silent: !options.sound,
    badge: options.iconCounter ? badgeOf(session) : undefined,
    itemType: record?.itemType,
    itemID: record?.itemID,
    info: record?.info,
    quorlID: record?.quorlID,
    title,
    text,
  }
}
