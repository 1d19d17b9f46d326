import type { AttachmentRecord } from '../../api/entries/attachments.ts'
import { wordsOfPost, type PostRecord } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'
import { day, unixNow } from '../core/time/time.ts'
import { commentCount } from '../entries/commentRows.ts'
import { fileFolder, noFiles, poolsOf } from '../entries/files/attachments.ts'
import { entryRoles, markedRoles, readerRow, type Participant } from '../entries/readers.ts'
import { beginning, hasContent } from '../entries/richText.ts'
import type { PostDescription } from './postDescription.ts'
import { reaches } from './rights.ts'
import { optionsOf, recipientRows, type PostRow } from './rows.ts'

const placeOf = ({ kind, ID }: Pick<PostRow, 'kind' | 'ID'>) => ({ kind, ID, dayID: 0 })

/** Whom a post is addressed to, as they are today. */
export const recipientsOf = (db: Database, { ID }: Pick<PostRow, 'ID'>): number[] =>
  db
    .find<{ userID: number }>(
      `SELECT person.userID FROM posts JOIN memberships AS person ON person.quorlID = posts.quorlID
       WHERE posts.ID = $ID AND ${reaches('person.userID')}`,
      { ID },
    )
    .map(({ userID }) => userID)

/** What lists and the post itself say alike. */
function common(db: Database, { fields }: PostDescription, post: PostRow, readerID: number) {
  const { ID, kind, endTime, templateID } = post
  const own = readerRow(db, placeOf(post), readerID)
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
    new: own?.readTime ? '0' : '1',
    previousReadTime: own?.readTime || false,
    ...(wordsOfPost(kind).hasArchive && {
      hasArchived: !!own?.hasArchived || hasEnded,
      ...(hasEnded && { hasEnded }),
      deactivate: deactivate ?? '',
      ...(deactivate === 'datetime' && { deactivateOn: endTime }),
      ...(deactivateActivity && { deactivateActivity }),
      ...(deactivateTime && { deactivateTime }),
    }),
    commentCount: commentCount(db, placeOf(post)),
    ...fields?.(post),
  } as Omit<PostRecord, 'roles' | 'attachementPoolID'>
}

/** Who has read it on which day: nobody else needs to know when a colleague comes and goes. */
const byDay = (people: Participant[], readerID: number) =>
  people.map(one =>
    one.userID === readerID ? one : { ...one, firstReadTime: one.firstReadTime - (one.firstReadTime % day) },
  )

/** A post with all that its own screen and its form show. Those who answer for it are told when each has read it. */
export function postRecord(
  db: Database,
  description: PostDescription,
  post: PostRow,
  readerID: number,
  answersForIt = true,
): PostRecord {
  const recipients = recipientsOf(db, post)
  const people = entryRoles(db, { ...placeOf(post), createrID: post.createrID }, recipients)
  const roles = answersForIt ? people : byDay(people, readerID)
  const { attachementPoolID, attachementPool, attachements } = poolsOf(db, placeOf(post)).get('') ?? noFiles
  return {
    ...common(db, description, post, readerID),
    ...description.details?.(db, post, readerID),
    attachementPoolID,
    ...(attachementPool && { attachementPool }),
    ...shownInRow(post, attachements, roles),
    roles: roles.map(description.role),
    read: roles.filter(({ words, firstReadTime }) => firstReadTime && words.includes('recipient')).length,
    recipientCount: recipients.length,
  }
}

const longestStart = 200

/** The first picture of the text, or the first of all where there is no text: all that a row shows of the files. */
const firstPicture = (text: string, files: AttachmentRecord[]) => {
  if (!hasContent(text)) return files.filter(({ role, hidden }) => role === 'image' && !hidden).slice(0, 1)
  const [, name] = new RegExp(`${fileFolder}([\\w.]+)`).exec(text) ?? []
  return files.filter(({ fileName }) => name && fileName === fileFolder + name)
}

/** A post that was opened goes back into its row. */
const shownInRow = ({ text }: PostRow, files: AttachmentRecord[], roles: Participant[]) => ({
  attachements: firstPicture(text, files),
  likeCount: roles.filter(({ words }) => words.includes('liker')).length,
})

/** Rows tell how a text begins, and leave out the hundreds of people who only may read it. */
export const listRecords = (db: Database, description: PostDescription, posts: PostRow[], readerID: number) =>
  posts.map((post): PostRecord => {
    const place = placeOf(post)
    const { attachementPoolID, attachements } = poolsOf(db, place).get('') ?? noFiles
    const roles = markedRoles(db, { ...place, createrID: post.createrID }, readerID)
    const isOwn = post.createrID === readerID
    const recipients = isOwn ? recipientsOf(db, post) : []
    return {
      ...common(db, description, post, readerID),
      text: beginning(post.text, longestStart),
      attachementPoolID,
      ...shownInRow(post, attachements, roles),
      roles: byDay(roles, readerID).map(description.role),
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
