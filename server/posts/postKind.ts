import { postFormatOf, type PostKind } from '../../api/posts/posts.ts'
import type { Database } from '../core/data/database.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import type { ActionType } from '../entries/notifications/actionTypes.ts'
import type { Entry } from '../entries/entry.ts'
import type { EntryKind } from '../entries/entryKind.ts'
import { deleteEntryData } from '../entries/readers.ts'
import { plainText } from '../entries/richText.ts'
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
    // The recipients of a handover are responsible for it once it is published.
    getParticipants: () =>
      kind === 'handover' && createTime <= unixNow() && hasRecipients(db, ID)
        ? [createrID, ...recipientsOf(db, post)]
        : responsibleUsers(db, post),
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
  return {
    name: kind,
    commentBase: `${path}/comments`,
    attachmentBase: `${path}/attachement`,
    reactionBase: `${path}/reactions`,
    search: {
      searchItems: (db, IDs, enough) =>
        db
          .all<PostRow>(
            // The plus in `+kind` makes SQLite search by ID, instead of reading all posts of this kind.
            `SELECT * FROM posts WHERE +kind = ? AND isTemplate = 0 AND ID IN (SELECT value FROM json_each(?))`,
            kind,
            JSON.stringify(IDs),
          )
          .map(({ ID, quorlID, createTime, title, tags, text }) => ({
            ID,
            dayID: 0,
            quorlIDs: [quorlID],
            list: kind,
            time: createTime,
            title,
            codes: [`#${ID}`],
            names: tags.split(','),
            texts: [plainText(text, enough)],
          })),
      listRecords: (db, userID, entries) =>
        listRecords(
          db,
          description,
          entries.map(({ ID }) => postRow(db, ID)!),
          userID,
        ),
    },

    content: {
      isHidden: (db, ID) => !!postRow(db, ID)?.isTemplate,
      records: (db, userID, IDs) =>
        listRecords(
          db,
          description,
          IDs.map(ID => postRow(db, ID)!),
          userID,
        ),
      remove: (db, ID) => removePost(db, { kind, ID }),
      editTime: (db, ID) =>
        db.get<{ time: number | null }>(
          "SELECT max(timestamp) AS time FROM activities WHERE kind = ? AND entryID = ? AND action = 'edit'",
          kind,
          ID,
        )?.time ?? undefined,
    },

    find(db, ID) {
      const post = postHead(db, ID)
      return post?.kind === kind ? postEntry(db, post, description.chat) : undefined
    },
    unread: (db, session) =>
      findPosts(db, description, session, { unreadOnly: 1, sort: 'createTime' }, maxUnread)
        .map(ID => postHead(db, ID)!)
        .filter(({ createTime }) => createTime > unixNow() - 7 * secondsPerDay)
        .map(({ ID, title }) => ({ ID, dayID: 0, title, path: `/${path}/detail/${ID}` })),
    ended(db, since, until) {
      const hasUnreadSql =
        'EXISTS (SELECT 1 FROM notifications WHERE kind = $kind AND entryID = posts.ID AND isOpen = 1)'
      const endedBy = (time: string, from: string) =>
        db.find<{ ID: number; dayID: number }>(
          `SELECT posts.ID, 0 AS dayID FROM ${from}
           WHERE +kind = $kind AND ${time} > $since AND ${time} <= $until AND ${hasUnreadSql}`,
          { kind, since, until },
        )
      const posts = endedBy('posts.endTime', 'posts')
      const polls = endedBy('polls.deadline', 'polls JOIN posts ON posts.ID = postID')
      return [
        ...posts.map(one => ({ ...one, actions: ['create', 'edit', 'remind', 'vote'] as ActionType[] })),
        ...polls.map(one => ({ ...one, actions: ['vote'] as ActionType[] })),
      ]
    },
    onComment(db, { ID }, comment) {
      const post = postRow(db, ID)!
      countActivity(db, post)
      description.chat?.onMessage(db, post, comment)
    },
  }
}

/** Updates when a post was last active. Some posts end after a certain number of comments. */
function countActivity(db: Database, post: PostRow) {
  const { deactivate, deactivateActivity } = optionsOf(post)
  const { count } = db.get<{ count: number }>(
    `SELECT count(*) AS count FROM comments JOIN commentThreads ON commentThreads.ID = threadID
     WHERE kind = ? AND entryID = ?`,
    post.kind as PostKind,
    post.ID,
  )!
  const isOver = deactivate === 'activity' && count >= Number(deactivateActivity)
  db.run(
    'UPDATE posts SET lastAction = ?1, endTime = iif(?2 AND endTime IS NULL, ?1, endTime) WHERE ID = ?3',
    unixNow(),
    isOver ? 1 : 0,
    post.ID,
  )
}
