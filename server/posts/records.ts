import type { NewsRecord } from '../../api/news.ts'
import type { Database } from '../core/database.ts'
import { findPool } from '../entries/files/attachments.ts'
import { commentCount } from '../entries/commentPool.ts'
import { entryRoles, readerRow } from '../entries/readers.ts'
import { newsEntry, type NewsRow } from './newsKind.ts'

/** Whom a post is for, as they are today. */
export const recipientsOf = (db: Database, { ID, quorlID, readPublic }: NewsRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT userID FROM memberships
       WHERE quorlID = ?1 AND isActivated != '0' AND ',' || states || ',' NOT LIKE '%,noNews,%'
         AND (?2 = 2 OR userID IN (SELECT userID FROM newsRecipients JOIN groupMembers USING (groupID) WHERE newsID = ?3))`,
      quorlID,
      readPublic,
      ID,
    )
    .map(({ userID }) => userID)

export function newsRecord(db: Database, news: NewsRow, readerID: number): NewsRecord {
  const entry = newsEntry(db, news)
  const recipients = recipientsOf(db, news)
  const roles = entryRoles(db, entry, recipients)
  const groups = db.all<{ groupID: number }>('SELECT groupID FROM newsRecipients WHERE newsID = ?', news.ID)
  const own = readerRow(db, entry, readerID)
  const pool = findPool(db, entry)
  const { lastAction, ...fields } = news
  return {
    ...fields,
    itemType: 'news',
    lastChange: lastAction,
    attachementPoolID: pool?.ID ?? '0',
    ...(pool && { attachementPool: { ID: pool.ID, sort: pool.sort } }),
    recipients: groups.map(({ groupID }) => ({ recipientType: 'group', recipientID: groupID })),
    roles,
    new: own?.readTime ? '0' : '1',
    previousReadTime: own?.readTime || false,
    hasArchived: !!own?.hasArchived,
    commentCount: commentCount(db, entry),
    read: roles.filter(role => role.firstReadTime && role.roles.includes('recipient')).length,
    recipientCount: recipients.length,
  }
}
