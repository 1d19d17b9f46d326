import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { textsFor } from '../core/texts.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'

export const formerEmailsTable = `
  -- Previous e-mail addresses of users, for a short time after a change.
  CREATE TABLE formerEmails (
    userID INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
    email TEXT NOT NULL,
    expires INTEGER NOT NULL
  ) STRICT;
`

export const emailOf = (db: Database, userID: number) =>
  db.get<{ email: string | null }>('SELECT email FROM users WHERE ID = ?', userID)!.email

/**
 * Changes an account. Somebody who finds a phone unlocked could take over its user's account by entering another email
 * address. So the previous address gets a warning, and the links for a new password still go there for a day. Changes
 * are trusted if an administrator corrects the address, or if the user has just entered their password.
 */
export async function changeAccount<T>(
  app: FastifyInstance,
  userID: number,
  { isTrusted }: { isTrusted: boolean },
  change: () => T,
): Promise<T> {
  const { db } = app
  const previousEmail = emailOf(db, userID)
  let needsWarning = false
  const result = db.transaction(() => {
    const result = change()
    if (previousEmail && emailOf(db, userID) !== previousEmail) {
      needsWarning = keepPreviousEmail(db, userID, previousEmail, { isTrusted })
    }
    return result
  })
  if (needsWarning) {
    await warnPreviousAddress(app, userID, previousEmail!).catch(err =>
      app.log.error({ err }, 'A mail could not be sent'),
    )
  }
  return result
}

/**
 * Stores the previous address, unless the change is trusted. Returns false if there is nothing to warn of: if the user
 * changes the address again within a day, the first previous address stays valid.
 */
function keepPreviousEmail(
  db: Database,
  userID: number,
  previousEmail: string,
  { isTrusted }: { isTrusted: boolean },
): boolean {
  db.run('DELETE FROM formerEmails WHERE expires < ? OR (userID = ? AND ?)', unixNow(), userID, Number(isTrusted))
  if (isTrusted) return false
  const { changes } = db.run(
    'INSERT OR IGNORE INTO formerEmails VALUES (?, ?, ?)',
    userID,
    previousEmail,
    unixNow() + secondsPerDay,
  )
  return changes > 0
}

async function warnPreviousAddress(app: FastifyInstance, userID: number, to: string) {
  const { name, email } = app.db.get<{ name: string; email: string | null }>(
    'SELECT name, email FROM users WHERE ID = ?',
    userID,
  )!
  const { t } = textsFor(app.db, userID)
  let change = t(
    'Your account no longer has an e-mail address. If you made this change, you don’t need to do anything.',
    'user',
  )
  if (email) {
    // Only show the first letter and the domain. The user recognises the new address by them, and others who read the
    // emails at the previous address don't learn it.
    const shortenedEmail = email.replace(/(?<=^.).*(?=@)/, '…')
    change = t(
      'The e-mail address for your account is now %email. If you made this change, you don’t need to do anything.',
      'user',
      {
        '%email': shortenedEmail,
      },
    )
  }
  await app.sendMail({
    to,
    subject: t('Your e-mail address was changed', 'user'),
    text: [
      t('Hello %name,', 'user', { '%name': name }),
      change,
      t(
        'If this wasn’t you, choose “Forgot password?” on the sign-in page within 24 hours. The link will still come to this address. Your new password will sign everybody else out, and your account will get this address back.',
        'user',
      ),
    ].join('\n\n'),
  })
}

/**
 * SQL expression for a row of `users`: the address to which links for a new password are sent. ?3 is the current time.
 */
export const emailForLinksSql =
  'coalesce((SELECT email FROM formerEmails WHERE userID = users.ID AND expires >= ?3), email)'

/**
 * Restores the previous address, since the user has proved to own it by using a link that was sent there. Returns that
 * address, if any.
 */
export function restoreEmail(db: Database, userID: number): string | undefined {
  const previous = db.get<{ email: string }>(
    'DELETE FROM formerEmails WHERE userID = ? AND expires >= ? RETURNING email',
    userID,
    unixNow(),
  )
  if (previous) db.run('UPDATE users SET email = ? WHERE ID = ?', previous.email, userID)
  return previous?.email
}
