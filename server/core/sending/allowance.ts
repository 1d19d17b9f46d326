import type { Database } from '../data/database.ts'
import { Refusal } from '../refusal.ts'
import { day, unixNow } from '../time/time.ts'

export const mailsTable = `
  -- How many mails people have sent out of the app in the last day.
  CREATE TABLE mailsOfPeople (
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    time INTEGER NOT NULL,
    count INTEGER NOT NULL
  ) STRICT;
`

export const mailsOfReports = `
  ALTER TABLE mailsOfPeople ADD COLUMN isReport INTEGER NOT NULL DEFAULT 0;
`

/** Reports leave by themselves, and those of a month at once after the server was away. */
const mostInADay = { byHand: 100, ofReports: 3000 }

/** Mails go out in the hotel's name: whoever sends too many gets it onto the lists that no mail server listens to. */
export function countMails(db: Database, userID: number, count: number, kind: keyof typeof mostInADay = 'byHand') {
  const isReport = Number(kind === 'ofReports')
  db.transaction(() => {
    db.run('DELETE FROM mailsOfPeople WHERE time < ?', unixNow() - day)
    const { sent } = db.get<{ sent: number }>(
      'SELECT coalesce(sum(count), 0) AS sent FROM mailsOfPeople WHERE userID = ? AND isReport = ?',
      userID,
      isReport,
    )!
    if (sent + count > mostInADay[kind]) {
      throw new Refusal(429, 'You have sent as many e-mails as one person may in a day')
    }
    db.insert('mailsOfPeople', { userID, time: unixNow(), count, isReport })
  })
}
