import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { textsFor } from '../core/texts.ts'
import { day, unixNow } from '../core/time/time.ts'

export const formerEmailsTable = `
  -- The addresses that people had until a short time ago.
  CREATE TABLE formerEmails (
    userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
    email TEXT NOT NULL,
    expires INTEGER NOT NULL
  ) STRICT;
`

export const emailOf = (db: Database, userID: number) =>
  db.get<{ email: string | null }>('SELECT email FROM users WHERE ID = ?', userID)!.email

/**
 * Makes changes to an account. Whoever finds a phone open could take its person's account by a new address: so the old
 * one hears of it, and for a day it goes on getting the links for a new password. Those who look after others' accounts
 * just mend an address.
 */
export async function changeAccount<T>(app: FastifyInstance, userID: number, isOwn: boolean, change: () => T) {
  const { db } = app
  const former = emailOf(db, userID)
  const { result, isNews } = db.transaction((): { result: T; isNews: boolean } => {
    const result = change()
    if (!former || emailOf(db, userID) === former) return { result, isNews: false }
    db.run('DELETE FROM formerEmails WHERE expires < ? OR (userID = ? AND NOT ?)', unixNow(), userID, Number(isOwn))
    if (!isOwn) return { result, isNews: false }
    // After a second change within the day it is still the first address that counts.
    const { changes } = db.run('INSERT OR IGNORE INTO formerEmails VALUES (?, ?, ?)', userID, former, unixNow() + day)
    return { result, isNews: changes > 0 }
  })
  if (isNews) await tell(app, userID, former!).catch(err => app.log.error({ err }, 'A mail could not be sent'))
  return result
}

async function tell(app: FastifyInstance, userID: number, to: string) {
  const { name, email } = app.db.get<{ name: string; email: string | null }>(
    'SELECT name, email FROM users WHERE ID = ?',
    userID,
  )!
  const { t } = textsFor(app.db, userID)
  await app.sendMail({
    to,
    subject: t('Your e-mail address was changed', 'user'),
    text: [
      t('Hello %name,', 'user', { '%name': name }),
      email
        ? t('Your account now has the e-mail address %email. If that was you, there is nothing to do.', 'user', {
            // She knows it by that, and whoever else reads the old one's mail doesn't learn the new one.
            '%email': email.replace(/(?<=^.).*(?=@)/, '…'),
          })
        : t('Your account no longer has an e-mail address. If that was you, there is nothing to do.', 'user'),
      t(
        'If it was not you, choose “Forgot password?” on the sign-in page within a day. The link will still come to this address. Your new password will sign everybody else out, and your account will get this address back.',
        'user',
      ),
    ].join('\n\n'),
  })
}

/** Where a link for a new password goes: SQL for a row of "users", with the present time as ?3. */
export const emailForLinks =
  'coalesce((SELECT email FROM formerEmails WHERE userID = users.ID AND expires >= ?3), email)'

/** Whoever has set a new password by a link has shown that the former address is hers. Gives it, if there was one. */
export function takeBackEmail(db: Database, userID: number): string | undefined {
  const former = db.get<{ email: string }>(
    'DELETE FROM formerEmails WHERE userID = ? AND expires >= ? RETURNING email',
    userID,
    unixNow(),
  )
  if (former) db.run('UPDATE users SET email = ? WHERE ID = ?', former.email, userID)
  return former?.email
}
