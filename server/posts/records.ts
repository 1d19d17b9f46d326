import type { AttachmentRecord } from '../../api/entries/attachments.ts'
import { postFormatOf, type PostRecord } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { commentCount } from '../entries/commentRows.ts'
import { fileFolder, noFiles, poolsOf } from '../entries/files/attachments.ts'
import { entryRoles, listRoles, findReader, type Participant, type ReaderRow } from '../entries/readers.ts'
import { beginning, hasContent } from '../entries/richText.ts'
import type { PostDescription } from './postDescription.ts'
import { isAddressedToSql } from './rights.ts'
import { optionsOf, recipientRows, type PostRow, type RecipientRow } from './rows.ts'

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

/** Returns the fields that lists and single posts have in common. Responses leave out those that are undefined. */
function commonFields(db: Database, description: PostDescription, post: PostRow, readerID: number) {
  const { ID, kind, createTime } = post
  const reader = findReader(db, postRef(post), readerID)
  const rows = recipientRows(db, ID)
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
    createTime,
    isPlanned: createTime > unixNow() ? true : undefined,
    lastChange: post.lastAction,
    type: post.isTemplate ? 'TEMPLATE' : undefined,
    templateID: post.templateID || undefined,
    recipients: rows.filter(row => !row.isReader).map(recipientRecord),
    additionalReaders: rows.filter(row => row.isReader).map(recipientRecord),
    new: reader?.readTime ? '0' : '1',
    previousReadTime: reader?.readTime || false,
    ...(postFormatOf(kind).hasArchive && archiveFields(post, reader)),
    commentCount: commentCount(db, postRef(post)),
    ...description.fields?.(post),
  } as Omit<PostRecord, 'roles' | 'attachementPoolID'>
}

const recipientRecord = ({ userID, groupID }: RecipientRow) =>
  groupID === null
    ? { recipientType: 'user' as const, recipientID: userID! }
    : { recipientType: 'group' as const, recipientID: groupID }

/** Returns whether a post is in the reader's archive, and the settings that make it end automatically. */
function archiveFields(post: PostRow, reader: ReaderRow | undefined) {
  const { endTime } = post
  const { deactivate, deactivateActivity, deactivateTime } = optionsOf(post)
  const hasEnded = endTime !== null && endTime <= unixNow()
  return {
    hasArchived: hasEnded || !!reader?.hasArchived,
    hasEnded: hasEnded ? true : undefined,
    deactivate: deactivate ?? '',
    deactivateOn: deactivate === 'datetime' ? endTime : undefined,
    deactivateActivity: deactivateActivity || undefined,
    deactivateTime: deactivateTime || undefined,
  }
}

/** Reduces the times of reading to days: nobody needs to know when colleagues come and go. */
const withReadDays = (participants: Participant[], readerID: number): Participant[] =>
  participants.map(participant => {
    if (participant.userID === readerID) return participant
    const { firstReadTime } = participant
    return { ...participant, firstReadTime: firstReadTime - (firstReadTime % secondsPerDay) }
  })

/**
 * Returns a post with all that its page and its form show. Only users who manage the post see the exact times when
 * others have read it.
 */
export function postRecord(
  db: Database,
  description: PostDescription,
  post: PostRow,
  readerID: number,
  { isManager }: { isManager: boolean },
): PostRecord {
  const recipients = recipientsOf(db, post)
  const participants = entryRoles(db, { ...postRef(post), createrID: post.createrID }, recipients)
  const shownParticipants = isManager ? participants : withReadDays(participants, readerID)
  const hasRead = ({ roles, firstReadTime }: Participant) => firstReadTime > 0 && roles.includes('recipient')
  const { attachementPoolID, attachementPool, attachements: files } = poolsOf(db, postRef(post)).get('') ?? noFiles
  return {
    ...commonFields(db, description, post, readerID),
    ...description.details?.(db, post, readerID),
    attachementPoolID,
    attachementPool,
    ...listFields(post, files, participants),
    roles: shownParticipants.map(description.role),
    read: participants.filter(hasRead).length,
    recipientCount: recipients.length,
  }
}

const maxExcerptLength = 200

/**
 * Returns the first picture in the text, or the first picture at all if there is no text. Lists show no other files.
 */
function picturesInList(text: string, files: AttachmentRecord[]): AttachmentRecord[] {
  if (!hasContent(text)) {
    const pictures = files.filter(({ role, hidden }) => role === 'image' && !hidden)
    return pictures.slice(0, 1)
  }
  const [pathInText] = new RegExp(`${fileFolder}[\\w.]+`).exec(text) ?? []
  return pathInText ? files.filter(({ fileName }) => fileName === pathInText) : []
}

/**
 * Returns the fields that lists show. Records of single posts have them, too, because the app updates its lists with
 * these records.
 */
const listFields = ({ text }: PostRow, files: AttachmentRecord[], participants: Participant[]) => ({
  attachements: picturesInList(text, files),
  likeCount: participants.filter(({ roles }) => roles.includes('liker')).length,
})

/**
 * Returns posts for a list: with the beginning of their texts, and without the hundreds of users who may only read
 * them.
 */
export const listRecords = (db: Database, description: PostDescription, posts: PostRow[], readerID: number) =>
  posts.map((post): PostRecord => {
    const entryRef = postRef(post)
    const { attachementPoolID, attachements: files } = poolsOf(db, entryRef).get('') ?? noFiles
    const participants = listRoles(db, { ...entryRef, createrID: post.createrID }, readerID)
    // Lists show only the author how many recipients have read a post.
    const recipients = post.createrID === readerID ? recipientsOf(db, post) : undefined
    return {
      ...commonFields(db, description, post, readerID),
      text: beginning(post.text, maxExcerptLength),
      attachementPoolID,
      ...listFields(post, files, participants),
      roles: withReadDays(participants, readerID).map(description.role),
      recipientCount: recipients?.length,
      read: recipients && readCount(db, post, recipients),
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
