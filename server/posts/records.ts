import type { AttachmentRecord } from '../../api/entries/attachments.ts'
import { postFormatOf, type PostRecord } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { commentCount } from '../entries/commentRows.ts'
import { fileFolder, noFiles, poolsOf } from '../entries/files/attachments.ts'
import { entryRoles, listRoles, findReader, type Participant } from '../entries/readers.ts'
import { beginning, hasContent } from '../entries/richText.ts'
import type { PostDescription } from './postDescription.ts'
import { isAddressedToSql } from './rights.ts'
import { optionsOf, recipientRows, type PostRow } from './rows.ts'

const postRef = ({ kind, ID }: Pick<PostRow, 'kind' | 'ID'>) => ({ kind, ID, dayID: 0 })

/** Returns the current recipients of a post. */
export const recipientsOf = (db: Database, { ID }: Pick<PostRow, 'ID'>): number[] =>
  db
    .find<{ userID: number }>(
      `SELECT person.userID FROM posts JOIN memberships AS person ON person.quorlID = posts.quorlID
       WHERE posts.ID = $ID AND ${isAddressedToSql('person.userID')}`,
      { ID },
    )
    .map(({ userID }) => userID)

/** Returns the fields that lists and single posts have in common. */
function commonFields(db: Database, { fields }: PostDescription, post: PostRow, readerID: number) {
  const { ID, kind, endTime, templateID } = post
  const reader = findReader(db, postRef(post), readerID)
  const { deactivate, deactivateActivity, deactivateTime } = optionsOf(post)
  const now = unixNow()
  const hasEnded = endTime !== null && endTime <= now
  const rows = recipientRows(db, ID)
  const nameOf = ({ userID, groupID }: (typeof rows)[number]) =>
    groupID === null
      ? { recipientType: 'user' as const, recipientID: userID! }
      : { recipientType: 'group' as const, recipientID: groupID }
  return {
    ID,
    quorlID: post.quorlID,
    itemType: kind,
    title: post.title,
    text: post.text,
    readPublic: post.readPublic,
    recipientEdit: post.recipientEdit,
    tags: post.tags,
    createrID: post.createrID,
    createTime: post.createTime,
    ...(post.createTime > now && { isPlanned: true as const }),
    lastChange: post.lastAction,
    ...(post.isTemplate && { type: 'TEMPLATE' as const }),
    ...(templateID && { templateID }),
    recipients: rows.filter(row => !row.isReader).map(nameOf),
    additionalReaders: rows.filter(row => row.isReader).map(nameOf),
    new: reader?.readTime ? '0' : '1',
    previousReadTime: reader?.readTime || false,
    ...(postFormatOf(kind).hasArchive && {
      hasArchived: !!reader?.hasArchived || hasEnded,
      ...(hasEnded && { hasEnded }),
      deactivate: deactivate ?? '',
      ...(deactivate === 'datetime' && { deactivateOn: endTime }),
      ...(deactivateActivity && { deactivateActivity }),
      ...(deactivateTime && { deactivateTime }),
    }),
    commentCount: commentCount(db, postRef(post)),
    ...fields?.(post),
  } as Omit<PostRecord, 'roles' | 'attachementPoolID'>
}

/** Reduces the times of reading to days: nobody needs to know when colleagues come and go. */
const withReadDays = (people: Participant[], readerID: number) =>
  people.map(one =>
    one.userID === readerID ? one : { ...one, firstReadTime: one.firstReadTime - (one.firstReadTime % secondsPerDay) },
  )

/**
 * Returns a post with all that its page and its form show. Only users who manage the post see the exact times when
 * others have read it.
 */
export function postRecord(
  db: Database,
  description: PostDescription,
  post: PostRow,
  readerID: number,
  isManager = true,
): PostRecord {
  const recipients = recipientsOf(db, post)
  const people = entryRoles(db, { ...postRef(post), createrID: post.createrID }, recipients)
  const roles = isManager ? people : withReadDays(people, readerID)
  const { attachementPoolID, attachementPool, attachements } = poolsOf(db, postRef(post)).get('') ?? noFiles
  return {
    ...commonFields(db, description, post, readerID),
    ...description.details?.(db, post, readerID),
    attachementPoolID,
    ...(attachementPool && { attachementPool }),
    ...listFields(post, attachements, roles),
    roles: roles.map(description.role),
    read: roles.filter(({ roles, firstReadTime }) => firstReadTime && roles.includes('recipient')).length,
    recipientCount: recipients.length,
  }
}

const maxExcerptLength = 200

/**
 * Returns the first picture in the text, or the first picture at all if there is no text. Lists show no other files.
 */
const firstPicture = (text: string, files: AttachmentRecord[]) => {
  if (!hasContent(text)) return files.filter(({ role, hidden }) => role === 'image' && !hidden).slice(0, 1)
  const [, name] = new RegExp(`${fileFolder}([\\w.]+)`).exec(text) ?? []
  return files.filter(({ fileName }) => name && fileName === fileFolder + name)
}

/**
 * Returns the fields that lists show. Records of single posts have them, too, because the app updates its lists with
 * these records.
 */
const listFields = ({ text }: PostRow, files: AttachmentRecord[], roles: Participant[]) => ({
  attachements: firstPicture(text, files),
  likeCount: roles.filter(({ roles }) => roles.includes('liker')).length,
})

/**
 * Returns posts for a list: with the beginning of their texts, and without the hundreds of users who may only read
 * them.
 */
export const listRecords = (db: Database, description: PostDescription, posts: PostRow[], readerID: number) =>
  posts.map((post): PostRecord => {
    const entryRef = postRef(post)
    const { attachementPoolID, attachements } = poolsOf(db, entryRef).get('') ?? noFiles
    const roles = listRoles(db, { ...entryRef, createrID: post.createrID }, readerID)
    const isOwn = post.createrID === readerID
    const recipients = isOwn ? recipientsOf(db, post) : []
    return {
      ...commonFields(db, description, post, readerID),
      text: beginning(post.text, maxExcerptLength),
      attachementPoolID,
      ...listFields(post, attachements, roles),
      roles: withReadDays(roles, readerID).map(description.role),
      ...(isOwn && { recipientCount: recipients.length, read: readCount(db, post, recipients) }),
    }
  })

const readCount = (db: Database, post: PostRow, recipients: number[]) =>
  db.get<{ count: number }>(
    `SELECT count(*) AS count FROM entryReaders
     WHERE kind = ? AND entryID = ? AND dayID = 0 AND firstReadTime > 0 AND userID IN (SELECT value FROM json_each(?))`,
    post.kind,
    post.ID,
    JSON.stringify(recipients),
  )!.count
