import { postFormatOf, type PostKind } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Entry } from '../entries/entry.ts'
import type { EmailItem, EndedEntry, EntryKind } from '../entries/entryKind.ts'
import { deleteEntryData } from '../entries/readers.ts'
import { plainText } from '../entries/richText.ts'
import type { SearchItem } from '../entries/searchable.ts'
import { responsibleUsers } from '../tasks/people.ts'
import type { PostDescription } from './postDescription.ts'
import { findPosts } from './findPosts.ts'
import { listRecords, recipientsOf } from './records.ts'
import { isAddressedTo, mayReadPostSql, rightsOn } from './rights.ts'
import { optionsOf, postHead, postRow, type PostHeader, type PostRow } from './rows.ts'

export const mayRead = (db: Database, ID: number, reader: number): boolean =>
  db.find(`SELECT 1 FROM posts WHERE ID = $ID AND ${mayReadPostSql}`, { ID, reader }).length > 0

const hasRecipients = (db: Database, ID: number) =>
  !!db.get('SELECT 1 FROM postRecipients WHERE postID = ? AND isReader = 0', ID)

export const postEntry = (db: Database, post: PostHeader, chat?: PostDescription['chat']): Entry => {
  const { kind, ID, quorlID, title, createrID, createTime } = post
  return {
    kind,
    ID,
    dayID: 0,
    itemType: kind,
    quorlID,
    title,
    createrID,
    createTime,
    mayRead: userID => mayRead(db, ID, userID),
    rights: userID => rightsOn(db, post, userID),
    getRecipients: () => recipientsOf(db, post),
    isAddressedTo: userID => isAddressedTo(db, post, userID),
    getParticipants() {
      // The recipients of a handover are responsible for it once it is published.
      const isPublished = createTime <= unixNow()
      if (kind === 'handover' && isPublished && hasRecipients(db, ID)) return [createrID, ...recipientsOf(db, post)]
      return responsibleUsers(db, post)
    },
    ...(chat && { guest: () => chat.guest(db, post), mayChat: () => chat.mayWrite(db, post) }),
  }
}

/** Deletes a post with its comments, files and notifications. Call this inside a transaction. */
export function removePost(db: Database, { kind, ID }: Pick<Entry, 'kind' | 'ID'>) {
  deleteEntryData(db, { kind, ID })
  db.run('DELETE FROM posts WHERE ID = ?', ID)
}

/** Maximum number of posts in a daily email. */
const maxUnread = 10

/** Describes one kind of post for comments, files, notifications and the search. */
export function postKind(description: PostDescription): EntryKind {
  const { kind } = description
  const { path } = postFormatOf(kind)
  const loadRecords = (db: Database, userID: number, IDs: number[]) => {
    const posts = IDs.map(ID => postRow(db, ID)!)
    return listRecords(db, description, posts, userID)
  }
  return {
    name: kind,
    commentBase: `${path}/comments`,
    attachmentBase: `${path}/attachement`,
    reactionBase: `${path}/reactions`,
    search: {
      searchItems: (db, IDs, neededLength) => loadSearchItems(db, kind, IDs, neededLength),
      listRecords(db, userID, entries) {
        const IDs = entries.map(({ ID }) => ID)
        return loadRecords(db, userID, IDs)
      },
    },

    content: {
      isHidden: (db, ID) => !!postRow(db, ID)?.isTemplate,
      records: loadRecords,
      remove: (db, ID) => removePost(db, { kind, ID }),
      editTime: (db, ID) => lastEditTime(db, kind, ID),
    },

    find(db, ID) {
      const post = postHead(db, ID)
      return post?.kind === kind ? postEntry(db, post, description.chat) : undefined
    },
    unread: (db, session) => findUnreadPosts(db, session, description),
    ended: (db, since, until) => findEndedPosts(db, kind, since, until),
    onComment(db, { ID }, comment) {
      const post = postRow(db, ID)!
      recordComment(db, post)
      description.chat?.onMessage(db, post, comment)
    },
  }
}

/** Returns posts for the search. `neededLength` is how many characters the caller needs of each text. */
function loadSearchItems(db: Database, kind: PostKind, IDs: number[], neededLength?: number): SearchItem[] {
  const posts = db.all<PostRow>(
    // The plus in `+kind` makes SQLite search by ID, instead of reading all posts of this kind.
    `SELECT * FROM posts WHERE +kind = ? AND isTemplate = 0 AND ID IN (SELECT value FROM json_each(?))`,
    kind,
    JSON.stringify(IDs),
  )
  return posts.map(({ ID, quorlID, createTime, title, tags, text }) => ({
    ID,
    dayID: 0,
    quorlIDs: [quorlID],
    list: kind,
    time: createTime,
    title,
    codes: [`#${ID}`],
    names: tags.split(','),
    texts: [plainText(text, neededLength)],
  }))
}

function lastEditTime(db: Database, kind: PostKind, ID: number): number | undefined {
  const lastEdit = db.get<{ time: number | null }>(
    "SELECT max(timestamp) AS time FROM activities WHERE kind = ? AND entryID = ? AND action = 'edit'",
    kind,
    ID,
  )
  return lastEdit?.time ?? undefined
}

/** Returns the user's unread posts of the last seven days, for the daily email. */
function findUnreadPosts(db: Database, session: Session, description: PostDescription): EmailItem[] {
  const { path } = postFormatOf(description.kind)
  const unreadIDs = findPosts(db, description, session, { unreadOnly: 1, sort: 'createTime' }, maxUnread)
  const posts = unreadIDs.map(ID => postHead(db, ID)!)
  const recentPosts = posts.filter(({ createTime }) => createTime > unixNow() - 7 * secondsPerDay)
  return recentPosts.map(({ ID, title }) => ({ ID, dayID: 0, title, path: `/${path}/detail/${ID}` }))
}

/**
 * Returns the posts that ended between `since` and `until`, or whose polls did, with the types of notifications to
 * resolve. Leaves out posts without unread notifications.
 */
function findEndedPosts(db: Database, kind: PostKind, since: number, until: number): EndedEntry[] {
  const hasUnreadSql = 'EXISTS (SELECT 1 FROM notifications WHERE kind = $kind AND entryID = posts.ID AND isOpen = 1)'
  const findEnded = (tables: string, endColumn: string) =>
    db.find<{ ID: number; dayID: number }>(
      `SELECT posts.ID, 0 AS dayID FROM ${tables}
       WHERE +kind = $kind AND ${endColumn} > $since AND ${endColumn} <= $until AND ${hasUnreadSql}`,
      { kind, since, until },
    )
  const posts = findEnded('posts', 'posts.endTime')
  const postsWithPoll = findEnded('polls JOIN posts ON posts.ID = postID', 'polls.deadline')
  return [
    ...posts.map((post): EndedEntry => ({ ...post, actions: ['create', 'edit', 'remind', 'vote'] })),
    ...postsWithPoll.map((post): EndedEntry => ({ ...post, actions: ['vote'] })),
  ]
}

/** Records that a post was active, since it has a new comment. Some posts end after a certain number of comments. */
function recordComment(db: Database, post: PostRow) {
  const { deactivate, deactivateActivity } = optionsOf(post)
  const { count } = db.get<{ count: number }>(
    `SELECT count(*) AS count FROM comments JOIN commentThreads ON commentThreads.ID = threadID
     WHERE kind = ? AND entryID = ?`,
    post.kind,
    post.ID,
  )!
  const endsNow = deactivate === 'activity' && count >= Number(deactivateActivity)
  db.run(
    'UPDATE posts SET lastAction = ?1, endTime = iif(?2 AND endTime IS NULL, ?1, endTime) WHERE ID = ?3',
    unixNow(),
    endsNow ? 1 : 0,
    post.ID,
  )
}
