import type { FastifyInstance } from 'fastify'
import { createBackgroundLoop } from '../core/concurrency/backgroundLoop.ts'
import type { Database } from '../core/data/database.ts'
import { everyMinute } from '../core/time/everyMinute.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { notifyRemoved } from '../entries/notifications/tombstones.ts'
import { recordActivity, requestAction, notify } from '../entries/notifications/notify.ts'
import { beginning } from '../entries/richText.ts'
import { postEntry } from './postKind.ts'
import { recipientsOf } from './records.ts'
import { mayReadPostSql, isAddressedToSql } from './rights.ts'
import { postInList, type PostRow } from './rows.ts'

/**
 * Records that a post was published or changed, and queues the notifications of its recipients. Call this in the
 * transaction that makes the change.
 */
export function recordPostActivity(db: Database, post: PostRow, userID: number, action: PostAction, isSilent = false) {
  recordActivity(db, { entry: postEntry(db, post), userID, action, text: beginning(post.text) })
  // If notifications are queued already, nothing has to be added: they contain the text as it is when they are sent.
  if (!isSilent)
    db.run(
      'INSERT OR IGNORE INTO postsBeingTold (postID, publisherID, action) VALUES (?, ?, ?)',
      post.ID,
      userID,
      action,
    )
}

type PostAction = 'create' | 'edit'

/**
 * Notifies users of a post. A new handover requests an action from its recipients, everything else only informs them.
 */
const notifyUsers = (db: Database, post: PostRow, userID: number, people: number[], action: PostAction = 'create') =>
  (action === 'create' && post.kind === 'handover' ? requestAction : notify)(
    db,
    { entry: postEntry(db, post), userID, action, text: beginning(post.text) },
    people,
  )

/** Notifies the recipients who aren't among the `previous` ones, as if the post was new. */
export function notifyNewRecipients(db: Database, post: PostRow, userID: number, previous: number[]) {
  const previousRecipients = new Set(previous)
  notifyUsers(
    db,
    post,
    userID,
    recipientsOf(db, post).filter(ID => !previousRecipients.has(ID)),
  )
}

/**
 * Notifies the author that a post was deleted, and also the others responsible for it if it was still current. Call
 * this before deleting the post.
 */
export function notifyDeletion(db: Database, post: PostRow, userID: number) {
  const now = unixNow()
  const isOver = (post.endTime ?? now + 1) <= now || post.createTime < now - 7 * secondsPerDay
  const entry = postEntry(db, post)
  notifyRemoved(db, entry, 'delete', userID, isOver ? [post.createrID] : entry.getParticipants())
}

/** Notifies the recipients of scheduled posts that are due. */
export function notifyPublished(db: Database) {
  const due = db.all<PostRow>('SELECT * FROM posts WHERE isTold = 0 AND createTime <= ?', unixNow())
  for (const post of due) {
    db.transaction(() => {
      db.run('UPDATE posts SET isTold = 1 WHERE ID = ?', post.ID)
      recordPostActivity(db, post, post.createrID, 'create')
    })
  }
}

/** How many users are notified at a time, which takes a few milliseconds. */
const batchSize = 200

const mayReadSql = mayReadPostSql.replaceAll('$reader', 'person.userID')

/** Returns the next recipients who may read the post, ordered by their ID. */
const nextReaders = (db: Database, postID: number, toldUntil: number) =>
  db
    .find<{ userID: number }>(
      `SELECT person.userID FROM posts JOIN memberships AS person ON person.quorlID = posts.quorlID
       WHERE posts.ID = $postID AND person.userID > $toldUntil AND ${isAddressedToSql('person.userID')} AND ${mayReadSql}
       ORDER BY person.userID LIMIT ${batchSize}`,
      { postID, toldUntil },
    )
    .map(({ userID }) => userID)

/** Returns the recipients who were added with the last change. They have already been notified that the post exists. */
const addedRecipients = (db: Database, { kind, ID }: PostRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT userID FROM notifications
       WHERE kind = ?1 AND entryID = ?2 AND dayID = 0 AND action = 'create' AND isOpen = 1 AND timestamp >= (
         SELECT max(timestamp) FROM activities WHERE kind = ?1 AND entryID = ?2 AND dayID = 0 AND action = 'edit')`,
      kind,
      ID,
    )
    .map(({ userID }) => userID)

/**
 * Notifies the next batch of a post's recipients. Returns true if there was one. With `onlyUnstarted`, only if nobody
 * was notified of that post yet.
 */
function notifyNextBatch(db: Database, onlyUnstarted = false): boolean {
  // Continue with the post of which the fewest users were notified, so that a message to one user needn't wait for one
  // to a large group.
  const next = db.get<{ postID: number; publisherID: number; toldUntil: number; action: PostAction }>(
    `SELECT postID, publisherID, toldUntil, action FROM postsBeingTold CROSS JOIN posts ON posts.ID = postID
     WHERE createTime <= ? ORDER BY toldUntil LIMIT 1`,
    unixNow(),
  )
  if (!next || (onlyUnstarted && next.toldUntil)) return false
  const { publisherID, toldUntil, action } = next
  return db.tryToWrite(() =>
    db.transaction(() => {
      const post = postInList(db, next.postID)!
      const readers = nextReaders(db, post.ID, toldUntil)
      const newcomers = action === 'edit' ? addedRecipients(db, post) : []
      notifyUsers(
        db,
        post,
        publisherID,
        readers.filter(ID => !newcomers.includes(ID)),
        action,
      )
      if (readers.length < batchSize) db.run('DELETE FROM postsBeingTold WHERE postID = ?', post.ID)
      else db.run('UPDATE postsBeingTold SET toldUntil = ? WHERE postID = ?', readers.at(-1)!, post.ID)
    }),
  )
}

/**
 * Notifies the recipients of posts after the author has got the response. Works in batches, so that other requests are
 * served in between, and continues after a restart.
 */
export function startPostNotifications(app: FastifyInstance, tellPhones: () => void) {
  const { db } = app
  let isOver = false
  const notifyRemaining = createBackgroundLoop(app, 'Notifying readers of a post', () => {
    tellPhones()
    return notifyNextBatch(db)
  })

  app.addHook('onResponse', async () => {
    if (!isOver && notifyNextBatch(db, true)) void notifyRemaining()
  })
  everyMinute(app, 'Notifying readers of scheduled posts', () => {
    notifyPublished(db)
    void notifyRemaining()
  })
  app.addHook('preClose', async () => void (isOver = true))
}
