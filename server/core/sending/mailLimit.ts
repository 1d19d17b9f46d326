import type { Database } from '../data/database.ts'
import { HttpError } from '../httpError.ts'
import { secondsPerDay, unixNow } from '../time/time.ts'

export const mailsTable = `
  -- Number of mails that each user has sent from the app in the last day.
  CREATE TABLE mailsOfPeople (
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    time INTEGER NOT NULL,
    count INTEGER NOT NULL
  ) STRICT;
`

export const addIsReportToMails = `
  ALTER TABLE mailsOfPeople ADD COLUMN isReport INTEGER NOT NULL DEFAULT 0;
`

/**
 * Maximum number of emails per user and day. More are allowed for reports: they are sent automatically, and after a
 * long downtime those of a month at once.
 */
const maxPerDay = { byHand: 100, ofReports: 3000 }

/**
 * Counts the emails that a user sends, and throws if there are too many within 24 hours. Emails are sent in the hotel's
 * name, and a flood would get the hotel onto spam lists.
 */
export function enforceMailLimit(db: Database, userID: number, count: number, kind: keyof typeof maxPerDay = 'byHand') {
  const isReport = Number(kind === 'ofReports')
  db.transaction(() => {
    db.run('DELETE FROM mailsOfPeople WHERE time < ?', unixNow() - secondsPerDay)
    const { sent } = db.get<{ sent: number }>(
      'SELECT coalesce(sum(count), 0) AS sent FROM mailsOfPeople WHERE userID = ? AND isReport = ?',
      userID,
      isReport,
    )!
    if (sent + count > maxPerDay[kind]) {
      throw new HttpError(429, 'Too many e-mails for one day. Send fewer, or try again tomorrow.')
    }
    db.insert('mailsOfPeople', { userID, time: unixNow(), count, isReport })
  })
}
